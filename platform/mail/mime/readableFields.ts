import { isUtf8 } from 'node:buffer';
import { Charsets } from '../../text/Charsets';
import { structuredField, type Entity, type Field } from './fields';
import { beginningOf } from './LetterSource';

const SAMPLE = 4000;

/**
 * The fields of a letter as its parser can read them. Many programs write names and subjects as they are, in the charset of
 * their computer, and often do not say in which.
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

/** The name of a file, which the parser takes for Latin where its bytes are no UTF-8. */
export function readableName(name = ''): string {
  // In Latin texts, letters with accents hardly ever stand side by side.
  if (!/[À-ÿ¨¸]{3}/.test(name) || /[^\0-ÿ]/.test(name)) return name;
  const bytes = Buffer.from(name, 'latin1');
  return new Charsets(() => [bytes]).decode(bytes);
}
