import { isContentField, splitEntity } from './mime/fields';
import { wholeOf, type LetterSource } from './mime/LetterSource';
import type { ReadMessage } from './mime/readMessage';
import { openLayers, type Protection } from './smime/openLayers';

export type ParsedMessage = ReadMessage & Protection;

/**
 * Reads a letter: checks its signatures, opens it with the keys of the provider, and shows what is inside. Nothing that
 * stands around the innermost part is shown with it. Of an encrypted letter that does not open, the envelope is an
 * attachment. Large parts become files in the folder, which has to be readable by its owner only and goes afterwards.
 */
export async function parseMessage(letter: LetterSource, folder: string): Promise<ParsedMessage> {
  const whole = await wholeOf(letter);
  const { fields } = await splitEntity(whole);
  const { inside, protection } = await openLayers(whole, folder);
  const header = [
    ...fields.filter((field) => !isContentField(field)),
    ...inside.fields.filter(isContentField),
  ];
  const { readMessage } = await import('./mime/readMessage');
  return { ...(await readMessage(header, inside.body, folder)), ...protection };
}
