import { plainCharacters } from './plainCharacters';

/** A text without looks as the user may sign it: nothing in it is unseen, or pushed out of sight. */
export const plainLines = (text: string): string =>
  plainCharacters(text)
    .replace(/\r\n?/g, '\n')
    .replace(/(\n[^\S\n]*){5,}/g, '\n\n\n\n')
    .replace(/[^\S\n]{41,}/g, (blanks) => blanks.slice(0, 40));
