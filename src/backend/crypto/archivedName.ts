import { decode } from 'iconv-lite';
import { getFileNameLowLevel, type Entry } from 'yauzl';
import { avoidSpecialNames, withoutDirectionMarks } from '../files';

type NamedEntry = Pick<Entry, 'fileNameRaw' | 'generalPurposeBitFlag' | 'extraFields'>;

/** What the ZIP format calls the language encoding flag, and the field for a second, Unicode name. */
const IS_UTF8 = 0x800;
const UNICODE_NAME = 0x7075;

/** A colon names a second stream of a file on Windows; the others cannot be in a name there. */
const UNFIT = process.platform === 'win32' ? /[\p{Cc}:<>"|?*]/gu : /[\p{Cc}:]/gu;

/** Where a file lies in its archive. Its name is fit to be written, but may be too long; the folders are not. */
export function archivedPath(entry: NamedEntry): string {
  const folders = wholeName(entry).split(/[\\/]/);
  const name = folders.pop()!;
  const fit = avoidSpecialNames(withoutDirectionMarks(name).replace(UNFIT, '-'));
  return [...folders, fit || '-'].join('/');
}

/** What macOS notes about files and folders stands in its archives beside them. */
export const isNoteOfMac = (entry: NamedEntry): boolean =>
  /(^|\/)(__MACOSX\/|\._|\.DS_Store$)/.test(wholeName(entry));

export const isFolder = ({ fileNameRaw }: NamedEntry): boolean =>
  /[\\/]$/.test(fileNameRaw.toString('latin1'));

function wholeName({ fileNameRaw, generalPurposeBitFlag, extraFields }: NamedEntry): string {
  const isTold = generalPurposeBitFlag & IS_UTF8 || extraFields.some(({ id }) => id === UNICODE_NAME);
  return isTold
    ? getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false)
    : decodeUnmarked(fileNameRaw);
}

/** Russian Windows writes names in the code page of DOS, macOS in UTF-8, some programs in that of Windows, and none says so. */
function decodeUnmarked(raw: Buffer): string {
  const dos = decode(raw, 'cp866');
  // "сад" in the code page of DOS happens to be one Mongolian letter in UTF-8.
  if (/^[\p{ASCII}А-яЁё№]*$/u.test(dos) && !/[а-яё][А-ЯЁ]/u.test(dos)) return dos;
  const utf8 = raw.toString('utf8');
  if (!utf8.includes('\ufffd')) return utf8;
  const windows = decode(raw, 'win1251');
  return /^[\p{ASCII}А-яЁё№«»„“”’–—…\u00a0]*$/u.test(windows) ? windows : dos;
}
