import { isAbsolute, join, relative, sep } from 'node:path';

const FORBIDDEN = new Set('/\\?%*:|"<>');
/** Windows sends files of these names to a device, whatever their extension. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;
/** File systems allow 255 bytes; a counter and an extension of our own must still fit. */
const MAX_BYTES = 220;

/** Unseen, they turn what follows around: "договор\u202Efdp.exe" would look like "договорexe.pdf". */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g;

/** Turns a name from outside (a letter, a contact, a web service) into one path component. */
export function cleanFileName(filename: string): string {
  return avoidSpecialNames(
    Array.from(filename.replace(DIRECTION_MARKS, ''), (char) =>
      FORBIDDEN.has(char) || char < ' ' ? '-' : char,
    ).join(''),
  );
}

/** The part of it that looks at the name as a whole; its letters must be fit for a file name already. */
export function avoidSpecialNames(name: string, maxBytes = MAX_BYTES): string {
  const harmless = /^[. ]*$/.test(name) ? name.replaceAll('.', '-') : name.replace(DEVICE, '$1-');
  return shorten(harmless, maxBytes);
}

function shorten(name: string, maxBytes: number): string {
  if (Buffer.byteLength(name) <= maxBytes) return name;
  const extension = /(\.[^.]{1,12}){1,2}$/.exec(name)?.[0] ?? '';
  const letters = Array.from(name.slice(0, name.length - extension.length));
  const room = maxBytes - Buffer.byteLength(extension);
  let bytes = 0;
  const kept = letters.findIndex((letter) => (bytes += Buffer.byteLength(letter)) > room);
  return letters.slice(0, kept).join('') + extension;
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
