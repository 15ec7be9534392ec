import { dateOf } from '../../../../platform/mail/mime/dateOf';

/** The header of a letter that begins so. */
export function headerOf(beginning: Buffer): Buffer {
  const [header = ''] = beginning.toString('latin1').split(/\r?\n\r?\n/, 1);
  return Buffer.from(header, 'latin1');
}

const FIELDS = /^(date|subject)[ \t]*:([^\r\n]*(?:\r?\n[ \t][^\r\n]*)*)/gim;

/** What the header says there, in one line; empty when it says nothing. */
export function valueIn(header: Buffer, field: 'date' | 'subject'): string {
  const fields = header.toString('latin1').matchAll(FIELDS);
  const [, , value = ''] = [...fields].find(([, name]) => name!.toLowerCase() === field) ?? [];
  return value.replace(/\s+/g, ' ').trim();
}

/** When a letter was written, as the store keeps it. */
export const writtenOn = (header: Buffer): string | undefined =>
  dateOf(valueIn(header, 'date'))?.toISOString();
