import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';

/** Converts the source of a letter to the form that the store takes. */
export const sourceRecord = (letter: LetterSource): { content: Uint8Array; file?: string } =>
  'file' in letter ? { content: new Uint8Array(), file: letter.file } : { content: letter.content };
