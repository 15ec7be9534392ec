import { flushEditor, releaseEditor } from '../../richText/openEditors';

/** Key of the editor for the mail signature of a letter. The editor of the text has the key `index`. */
export const signatureEditor = (index: string): string => `${index}/signature`;

const editorsOf = (index: string): readonly string[] => [index, signatureEditor(index)];

/**
 * Passes the last input of the editors on to the state, which otherwise happens only after a pause in typing. Must be called
 * before a letter is compared, stored or sent.
 */
export const flushLetter = (index: string): void => editorsOf(index).forEach(flushEditor);

export const releaseLetter = (index: string): void => editorsOf(index).forEach(releaseEditor);
