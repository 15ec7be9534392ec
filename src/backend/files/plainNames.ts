import { isAbsolute, join, relative, sep } from 'node:path';

const FORBIDDEN = new Set('/\\?%*:|"<>');
/** Windows sends files of these names to a device, whatever their extension. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;
/** File systems allow 255 bytes; signatures of the document, a counter and an extension of our own must still fit. */
const MAX_BYTES = 220;

/** Unseen, they turn what follows around: "договор\u202Efdp.exe" would look like "договорexe.pdf". */
export const withoutDirectionMarks = (name: string): string =>
  name.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');

/** Turns a name from outside (a letter, a contact, a web service) into one path component. */
export function cleanFileName(filename: string): string {
  const letters = Array.from(withoutDirectionMarks(filename), (char) =>
    FORBIDDEN.has(char) || char < ' ' ? '-' : char,
  );
  return shorten(avoidSpecialNames(letters.join('')), MAX_BYTES);
}

/** The part of it that looks at the name as a whole; its letters must be fit for a file name already. */
export const avoidSpecialNames = (name: string): string =>
  /^[. ]*$/.test(name) ? name.replaceAll('.', '-') : name.replace(DEVICE, '$1-');

/** What surrounds a document. It comes on top of the bytes below, so that the document has the same name with and without it. */
const WRAPPING = /(\.(sig|sign|p7s|sgn|bin|enc)){1,4}$/i;

/** The letters of a name, and the endings that tell what it is. */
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

/** A name that is shorter by so many bytes or a few more; those of a document and its signature stay alike. */
export function shortenBy(name: string, bytes: number): string {
  const { letters, extension, wrapping } = partsOf(name);
  return firstBytes(letters, Buffer.byteLength(letters) - bytes) + extension + wrapping;
}

/** The beginning of a text; no letter is cut in half. */
export function firstBytes(text: string, maxBytes: number): string {
  if (Buffer.byteLength(text) <= maxBytes) return text;
  const letters = Array.from(text);
  let bytes = 0;
  const kept = letters.findIndex((letter) => (bytes += Buffer.byteLength(letter)) > maxBytes);
  return letters.slice(0, kept).join('');
}

/** Joins a path from outside to a folder; refuses the folder itself and all that lies beyond it. */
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
