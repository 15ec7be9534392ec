import { plainCharacters } from './plainCharacters';

/** Cleans plain text that the user will sign. Removes invisible characters, and limits empty lines and spaces. */
export const plainLines = (text: string): string =>
  plainCharacters(text)
    .replace(/\r\n?/g, '\n')
    .replace(/(\n[^\S\n]*){5,}/g, '\n\n\n\n')
    .replace(/[^\S\n]{41,}/g, (blanks) => blanks.slice(0, 40));
