import { parseHeaderValue, type ParsedHeaderValue } from 'nodemailer/lib/mime-funcs';
import { beginningOf, type Stretch } from './LetterSource';

/** One field of a header as it stands there, with its folded lines and without the line end. */
export interface Field {
  readonly name: string;
  readonly text: string;
}

/** A letter, or a part of one, taken apart. */
export interface Entity {
  readonly fields: readonly Field[];
  readonly body: Stretch;
}

/** People do write to ten thousand others; what is longer is no header that anybody has written. */
export const MAX_HEADER = 1 << 23;
/** So much is read at first: of a letter with attachments the rest would take as long as parsing it. */
const USUAL_HEADER = 1 << 14;

const FIELD = /^([!-9;-~]+)[ \t]*:[^\r\n]*(?:\r?\n[ \t][^\r\n]*)*/gm;

export async function splitEntity(entity: Stretch): Promise<Entity> {
  let read = USUAL_HEADER;
  let text: string;
  let end: RegExpExecArray | null;
  do {
    text = (await beginningOf(entity, read)).toString('latin1');
    // A part may have no header at all: then it begins with the empty line.
    end = /^\r?\n|\r?\n\r?\n/.exec(text);
  } while (!end && text.length === read && (read *= 8) <= MAX_HEADER);
  const { 0: blank, index } = end ?? { 0: '', index: text.length };
  const fields = [...text.slice(0, index).matchAll(FIELD)].map(([field, name]) => ({
    name: name!.toLowerCase(),
    text: field,
  }));
  return { fields, body: { ...entity, start: entity.start + index + blank.length } };
}

/** The text of the first field of the name in one line, in latin1; empty without one. */
export function fieldValue(fields: readonly Field[], name: string): string {
  const text = fields.find((field) => field.name === name)?.text ?? '';
  return text
    .slice(text.indexOf(':') + 1)
    .replace(/\r?\n/g, '')
    .trim();
}

/** The same with its parameters; comments are left out. */
export const structuredField = ({ fields }: Entity, name: string): ParsedHeaderValue =>
  parseHeaderValue(fieldValue(fields, name), { stripComments: true });

/** Tells what the body is; all other fields are about the letter. */
export const isContentField = ({ name }: Field): boolean => name.startsWith('content-');

/** As the fields stood in the letter, in latin1. */
export const headerOf = (fields: readonly Field[]): string =>
  fields.map(({ text }) => `${text}\r\n`).join('');
