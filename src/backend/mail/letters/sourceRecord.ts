import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';

/** A letter as the store takes it. */
export const sourceRecord = (letter: LetterSource): { content: Uint8Array; file?: string } =>
  'file' in letter ? { content: new Uint8Array(), file: letter.file } : { content: letter.content };
