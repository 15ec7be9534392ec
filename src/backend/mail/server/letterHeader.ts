import { dateOf } from '../../../../platform/mail/mime/dateOf';

/** Returns the header of a letter, given the first part of its source. */
export function headerOf(beginning: Buffer): Buffer {
  const [header = ''] = beginning.toString('latin1').split(/\r?\n\r?\n/, 1);
  return Buffer.from(header, 'latin1');
}

const FIELDS = /^(date|subject)[ \t]*:([^\r\n]*(?:\r?\n[ \t][^\r\n]*)*)/gim;

/** Returns the value of a header field as one line; empty if the field is missing. */
function headerField(header: Buffer, field: 'date' | 'subject'): string {
  const fields = header.toString('latin1').matchAll(FIELDS);
  const [, , value = ''] = [...fields].find(([, name]) => name!.toLowerCase() === field) ?? [];
  return value.replace(/\s+/g, ' ').trim();
}

/** The Date header as an ISO string, the format in which the database stores dates. */
export const dateHeader = (header: Buffer): string | undefined =>
  dateOf(headerField(header, 'date'))?.toISOString();
