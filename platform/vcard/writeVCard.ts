import type { VCard, VCardProperty } from './VCard';

const MAX_LINE_BYTES = 75;

/** The card in version 4.0, without a line break behind it: cards of one file are joined with CRLF. */
export const writeVCard = (card: VCard): string =>
  ['BEGIN:VCARD', 'VERSION:4.0', ...card.map(lineOf), 'END:VCARD'].map(fold).join('\r\n');

function lineOf({ group, name, parameters, value }: VCardProperty): string {
  const texts = Object.entries(parameters).map(([key, values]) => `;${key}=${values.map(quoted).join(',')}`);
  return `${group ? `${group}.` : ''}${name}${texts.join('')}:${value}`.replace(/\r?\n|\r/g, '\\n');
}

const quoted = (value: string): string => (/[^\w-]/.test(value) ? `"${value.replace(/"/g, '')}"` : value);

/** No line is longer than 75 bytes, and no letter is cut through. */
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
      // The blank that marks the next line as a folded one.
      bytes = 1;
    }
    bytes += size;
    end += character.length;
  }
  return [...lines, line.slice(start)].join('\r\n ');
}

const sizeOf = (code: number): number => (code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4);
