import { parseHeaderValue, type ParsedHeaderValue } from 'nodemailer/lib/mime-funcs';
import { beginningOf, type SourceRange } from './LetterSource';

/** A header field as written, with its folded lines, but without the final line end. */
export interface Field {
  readonly name: string;
  readonly text: string;
}

/** A letter or a part of one, split into header and body. */
export interface Entity {
  readonly fields: readonly Field[];
  readonly body: SourceRange;
}

/** In bytes. Enough for a letter to ten thousand recipients. */
export const MAX_HEADER = 1 << 23;
/**
 * In bytes, far more than the header of a part needs. A hostile sender may add a field of many megabytes to a part, which parsers
 * would take seconds to read.
 */
export const MAX_PART_HEADER = 1 << 18;
/** Bytes to read first, enough for most headers. Reading whole letters to find their headers would be slow. */
const USUAL_HEADER = 1 << 14;

const FIELD = /^([!-9;-~]+)[ \t]*:[^\r\n]*(?:\r?\n[ \t][^\r\n]*)*/gm;

/** If the header is longer than `maxHeader`, the rest of it counts as part of the body. */
export async function splitEntity(entity: SourceRange, maxHeader = MAX_HEADER): Promise<Entity> {
  let read = 0;
  let text: string;
  let end: RegExpExecArray | null;
  do {
    read = Math.min(read * 8 || USUAL_HEADER, maxHeader);
    text = (await beginningOf(entity, read)).toString('latin1');
    // A part may have no header at all: then it begins with the empty line.
    end = /^\r?\n|\r?\n\r?\n/.exec(text);
  } while (!end && text.length === read && read < maxHeader);
  const { 0: blank, index } = end ?? { 0: '', index: text.length };
  const fields = [...text.slice(0, index).matchAll(FIELD)].map(([field, name]) => ({
    name: name!.toLowerCase(),
    text: field,
  }));
  return { fields, body: { ...entity, start: entity.start + index + blank.length } };
}

/** The unfolded value of the first field with this name, in latin1; empty if there is none. */
export function fieldValue(fields: readonly Field[], name: string): string {
  const text = fields.find((field) => field.name === name)?.text ?? '';
  return text
    .slice(text.indexOf(':') + 1)
    .replace(/\r?\n/g, '')
    .trim();
}

/** Like `fieldValue`, but split into the value and its parameters, without comments. */
export const structuredField = ({ fields }: Entity, name: string): ParsedHeaderValue =>
  parseHeaderValue(fieldValue(fields, name), { stripComments: true });

/** Content-* fields describe the body; all others describe the letter. */
export const isContentField = ({ name }: Field): boolean => name.startsWith('content-');

/** The fields as written in the letter, in latin1. */
export const headerOf = (fields: readonly Field[]): string =>
  fields.map(({ text }) => `${text}\r\n`).join('');
