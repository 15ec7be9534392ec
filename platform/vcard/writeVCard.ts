import type { VCard, VCardProperty } from './VCard';

const MAX_LINE_BYTES = 75;

/** Returns the card in version 4.0, without a final line break. Join the cards of a file with CRLF. */
export const writeVCard = (card: VCard): string =>
  ['BEGIN:VCARD', 'VERSION:4.0', ...card.map(lineOf), 'END:VCARD'].map(fold).join('\r\n');

function lineOf({ group, name, parameters, value }: VCardProperty): string {
  const texts = Object.entries(parameters).map(([key, values]) => `;${key}=${values.map(quoted).join(',')}`);
  return `${group ? `${group}.` : ''}${name}${texts.join('')}:${value}`.replace(/\r?\n|\r/g, '\\n');
}

const quoted = (value: string): string => (/[^\w-]/.test(value) ? `"${value.replace(/"/g, '')}"` : value);

/** Splits a line after at most 75 bytes (RFC 6350), never inside a character. */
function fold(line: string): string {
  if (line.length <= MAX_LINE_BYTES / 3) return line;
  const lines: string[] = [];
  let start = 0;
  let end = 0;
  let bytes = 0;
  for (const character of line) {
    const size = sizeOf(character.codePointAt(0)!);
    if (bytes + size > MAX_LINE_BYTES) {
      lines.push(line.slice(start, end));
      start = end;
      // Each continuation line begins with a space, which counts as well.
      bytes = 1;
    }
    bytes += size;
    end += character.length;
  }
  return [...lines, line.slice(start)].join('\r\n ');
}

const sizeOf = (code: number): number => (code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4);
