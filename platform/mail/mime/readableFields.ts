import { isUtf8 } from 'node:buffer';
import { Charsets } from '../../text/Charsets';
import { structuredField, type Entity, type Field } from './fields';
import { beginningOf } from './LetterSource';

const SAMPLE = 4000;

/**
 * Converts header fields to UTF-8 for the parser. Many programs write names and subjects unencoded, in the charset of their
 * computer, and often do not name it.
 */
export async function readableFields(letter: Entity): Promise<readonly Field[]> {
  const { charset } = structuredField(letter, 'content-type').params;
  const beginning = await beginningOf(letter.body, SAMPLE);
  const raw = letter.fields.map(({ text }) => Buffer.from(text, 'latin1'));
  const charsets = new Charsets(() => [...raw, beginning]);
  return letter.fields.map((field, index) => {
    const bytes = raw[index]!;
    if (isUtf8(bytes)) return field;
    return { ...field, text: Buffer.from(charsets.decode(bytes, charset)).toString('latin1') };
  });
}

/** Repairs a file name that the parser has decoded as latin1 because its bytes are not UTF-8. */
export function readableName(name = ''): string {
  // Latin text hardly ever has three accented letters in a row, so such a name has another charset.
  if (!/[À-ÿ¨¸]{3}/.test(name) || /[^\0-ÿ]/.test(name)) return name;
  const bytes = Buffer.from(name, 'latin1');
  return new Charsets(() => [bytes]).decode(bytes);
}
