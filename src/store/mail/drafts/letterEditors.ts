import { flushEditor, releaseEditor } from '../../richText/openEditors';

/** The signature of a letter has an editor of its own beside that of the text. */
export const signatureEditor = (index: string): string => `${index}/signature`;

const editorsOf = (index: string): readonly string[] => [index, signatureEditor(index)];

/** Before a letter is compared, stored or sent. */
export const flushLetter = (index: string): void => editorsOf(index).forEach(flushEditor);

export const releaseLetter = (index: string): void => editorsOf(index).forEach(releaseEditor);
