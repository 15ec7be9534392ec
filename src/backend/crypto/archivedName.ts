import { decode } from 'iconv-lite';
import { getFileNameLowLevel, type Entry } from 'yauzl';
import { avoidSpecialNames, withoutDirectionMarks } from '../files';

type NamedEntry = Pick<Entry, 'fileNameRaw' | 'generalPurposeBitFlag' | 'extraFields'>;

/** ZIP format: the flag for names in UTF-8, and the id of the extra field with a Unicode name. */
const IS_UTF8 = 0x800;
const UNICODE_NAME = 0x7075;

/** Characters to replace in file names. On Windows, a colon starts the name of an alternate data stream. */
const UNFIT = process.platform === 'win32' ? /[\p{Cc}:<>"|?*]/gu : /[\p{Cc}:]/gu;

/**
 * Returns the path of a file in its archive. The file name is safe to use on disk, except that it may be too long. The folder
 * names are not checked and may be "..".
 */
export function archivedPath(entry: NamedEntry): string {
  const folders = wholeName(entry).split(/[\\/]/);
  const name = folders.pop()!;
  const fit = avoidSpecialNames(withoutDirectionMarks(name).replace(UNFIT, '-'));
  return [...folders, fit || '-'].join('/');
}

/** Whether the file contains only metadata, which macOS adds to archives. */
export const isMacMetadata = (entry: NamedEntry): boolean =>
  /(^|\/)(__MACOSX\/|\._|\.DS_Store$)/.test(wholeName(entry));

export const isFolder = ({ fileNameRaw }: NamedEntry): boolean =>
  /[\\/]$/.test(fileNameRaw.toString('latin1'));

function wholeName({ fileNameRaw, generalPurposeBitFlag, extraFields }: NamedEntry): string {
  const isTold = generalPurposeBitFlag & IS_UTF8 || extraFields.some(({ id }) => id === UNICODE_NAME);
  return isTold
    ? getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false)
    : decodeUnmarked(fileNameRaw);
}

/** Decodes a name without a UTF-8 flag. Russian Windows uses code page 866, macOS UTF-8, and some programs code page 1251. */
function decodeUnmarked(raw: Buffer): string {
  const dos = decode(raw, 'cp866');
  // Check code page 866 first: "сад" in it is also valid UTF-8, a single Mongolian letter.
  if (/^[\p{ASCII}А-яЁё№]*$/u.test(dos) && !/[а-яё][А-ЯЁ]/u.test(dos)) return dos;
  const utf8 = raw.toString('utf8');
  if (!utf8.includes('\ufffd')) return utf8;
  const windows = decode(raw, 'win1251');
  return /^[\p{ASCII}А-яЁё№«»„“”’–—…\u00a0]*$/u.test(windows) ? windows : dos;
}
