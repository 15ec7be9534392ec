import { isAbsolute, join, relative, sep } from 'node:path';

const FORBIDDEN = new Set('/\\?%*:|"<>');
/** Windows opens a device instead of a file for these names, whatever extension follows. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;
/** File systems allow 255 bytes. The rest is for signature extensions, a number, and an extension that this program adds. */
const MAX_BYTES = 220;

/** Removes invisible characters that reverse the text after them: "договор\u202Efdp.exe" would look like "договорexe.pdf". */
export const withoutDirectionMarks = (name: string): string =>
  name.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');

/** Turns a name from a letter, a contact or a web service into a safe file name without folders. */
export function cleanFileName(filename: string): string {
  const letters = Array.from(withoutDirectionMarks(filename), (char) =>
    FORBIDDEN.has(char) || char < ' ' ? '-' : char,
  );
  return shorten(avoidSpecialNames(letters.join('')), MAX_BYTES);
}

/** Replaces names that are invalid as a whole, such as ".." or "con.txt". Forbidden characters must be replaced before. */
export const avoidSpecialNames = (name: string): string =>
  /^[. ]*$/.test(name) ? name.replaceAll('.', '-') : name.replace(DEVICE, '$1-');

/**
 * Extensions that signing and encrypting add to a document. They do not count towards the maximum length, so that a document
 * keeps the same name with and without them.
 */
const WRAPPING = /(\.(sig|sign|p7s|sgn|bin|enc)){1,4}$/i;

/** Splits "договор.pdf.sig" into "договор", ".pdf" and ".sig". */
function partsOf(name: string): { letters: string; extension: string; wrapping: string } {
  const wrapping = WRAPPING.exec(name)?.[0] ?? '';
  const document = name.slice(0, name.length - wrapping.length);
  const extension = /(\.[^.]{1,12}){1,2}$/.exec(document)?.[0] ?? '';
  return { letters: document.slice(0, document.length - extension.length), extension, wrapping };
}

function shorten(name: string, maxBytes: number): string {
  const { letters, extension, wrapping } = partsOf(name);
  return firstBytes(letters, maxBytes - Buffer.byteLength(extension)) + extension + wrapping;
}

/**
 * Shortens a name by at least `bytes`, and keeps its extensions. The names of a document and its signature still match
 * afterwards.
 */
export function shortenBy(name: string, bytes: number): string {
  const { letters, extension, wrapping } = partsOf(name);
  return firstBytes(letters, Buffer.byteLength(letters) - bytes) + extension + wrapping;
}

/** Returns the beginning of a text, at most `maxBytes` long in UTF-8, without splitting a character. */
export function firstBytes(text: string, maxBytes: number): string {
  if (Buffer.byteLength(text) <= maxBytes) return text;
  const letters = Array.from(text);
  let bytes = 0;
  const kept = letters.findIndex((letter) => (bytes += Buffer.byteLength(letter)) > maxBytes);
  return letters.slice(0, kept).join('');
}

/** Joins a path from outside to a folder. Throws if the result is the folder itself or outside of it. */
export function joinInside(folder: string, path: string): string {
  const joined = join(folder, path);
  const inside = relative(folder, joined);
  if (
    path.includes('\0') ||
    inside === '' ||
    inside === '..' ||
    inside.startsWith(`..${sep}`) ||
    isAbsolute(inside)
  )
    throw new Error(`Путь вне папки ${folder}: ${path}`);
  return joined;
}
