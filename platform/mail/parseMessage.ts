import { type Entity, isContentField, splitEntity } from './mime/fields';
import { wholeOf, type LetterSource } from './mime/LetterSource';
import type { Attachment, ReadMessage } from './mime/readMessage';
import { unwrapSmime, type Protection } from './smime/unwrapSmime';

export type ParsedMessage = ReadMessage & Protection;

const UNPROTECTED = 'Вне защищённого письма.txt';

/** Joins the text around a protected letter into one text file; undefined if it is blank. */
async function fileOf(lines: readonly Entity[], folder: string): Promise<Attachment | undefined> {
  const { readMessage } = await import('./mime/readMessage');
  const texts: string[] = [];
  for (const { fields, body } of lines) {
    const { PlainTextRendering: text } = await readMessage(fields, body, folder);
    if (text.trim()) texts.push(text.trim());
  }
  if (texts.length === 0) return undefined;
  const content = Buffer.from(`${texts.join('\n\n')}\n`);
  return { content, filename: UNPROTECTED, mimeType: 'text/plain', size: content.length };
}

/**
 * Parses a letter: verifies signatures, decrypts, and returns the innermost content. Text around a signed or encrypted part, and
 * envelopes that cannot be decrypted, become attachments. Large parts become files in `folder`, which only its owner may read,
 * and which the caller deletes.
 */
export async function parseMessage(letter: LetterSource, folder: string): Promise<ParsedMessage> {
  const whole = await wholeOf(letter);
  const { fields } = await splitEntity(whole);
  const { inside, lines, protection } = await unwrapSmime(whole, folder);
  const header = [
    ...fields.filter((field) => !isContentField(field)),
    ...inside.fields.filter(isContentField),
  ];
  const { readMessage } = await import('./mime/readMessage');
  const message = await readMessage(header, inside.body, folder);
  const unprotected = await fileOf(lines, folder);
  const attachments = unprotected ? [...message.attachments, unprotected] : message.attachments;
  return { ...message, attachments, ...protection };
}
