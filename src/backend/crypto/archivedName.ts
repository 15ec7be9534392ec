import { decode } from 'iconv-lite';
import { getFileNameLowLevel, type Entry } from 'yauzl';
import { avoidSpecialNames } from '../files';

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
  return [...folders, avoidSpecialNames(name.replace(UNFIT, '-')) || '-'].join('/');
}

export const isFolder = ({ fileNameRaw }: NamedEntry): boolean =>
  /[\\/]$/.test(fileNameRaw.toString('latin1'));

function wholeName({ fileNameRaw, generalPurposeBitFlag, extraFields }: NamedEntry): string {
  const isTold = generalPurposeBitFlag & IS_UTF8 || extraFields.some(({ id }) => id === UNICODE_NAME);
  return isTold
    ? getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false)
    : decodeUnmarked(fileNameRaw);
}

/** Russian Windows writes names in the code page of DOS, macOS in UTF-8, and neither says so. */
function decodeUnmarked(raw: Buffer): string {
  const dos = decode(raw, 'cp866');
  // "сад" in the code page of DOS happens to be one Mongolian letter in UTF-8.
  const isRussian = /^[\p{ASCII}А-яЁё№]*$/u.test(dos) && !/[а-яё][А-ЯЁ]/u.test(dos);
  const utf8 = raw.toString('utf8');
  return isRussian || utf8.includes('\ufffd') ? dos : utf8;
}
