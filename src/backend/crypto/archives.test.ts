/*
 * Runs archiveFiles and unzip on real files and compares what comes back: names, bytes, the text
 * of errors and what is left on disk. Before a test, a new temporary folder is made with an empty
 * "out" in it, which serves as the target. Source files come from aFile. Archives that an honest
 * program would not write come from forge, which puts the records of the ZIP format together by
 * hand, so that the stated sizes, counts and checksums can contradict the data.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import { encode } from 'iconv-lite';
import { beforeEach, describe, expect, it } from 'vitest';
import { withAbortSignal } from '../../../platform/crypto';
import { archiveFiles } from './archiveFiles';
import { unzip } from './unzip';

let folder: string;
let target: string;
beforeEach(() => {
  // The target lies inside this folder, so that a file which lands beside the target shows up in a
  // listing of the folder.
  folder = mkdtempSync(join(tmpdir(), 'archives.'));
  target = join(folder, 'out');
  mkdirSync(target);
});

const aFile = (path: string, content: string | Uint8Array = path) => {
  // The parent folder is made first, because names such as "а/x" need it. A backslash is an
  // ordinary character on Linux and macOS, so "C:\пусто" becomes one file there.
  mkdirSync(join(folder, path, '..'), { recursive: true });
  writeFileSync(join(folder, path), content);
  return join(folder, path);
};

/**
 * What is left out is derived from the content, which makes the entry valid. A test therefore sets
 * just the value that it wants to be wrong.
 */
interface ForgedEntry {
  readonly name: string | Uint8Array;
  readonly content?: Uint8Array;
  /** Values in the file list of the archive, which may differ from the real ones. */
  readonly size?: number;
  readonly checksum?: number;
  readonly isUtf8?: boolean;
  /**
   * The compression method: 8 stands for deflated data, 0 for data stored as they are. It does not
   * change how forge packs the content, so a stored entry also needs its own "packed".
   */
  readonly method?: number;
  /**
   * The bytes that are really put into the archive, in place of the deflated content.
   */
  readonly packed?: Buffer;
}

/** Creates an archive with wrong or hostile data. */
function forge(entries: readonly ForgedEntry[], announced = entries.length): string {
  // The parts before the list (a local header, name and data for each file) and the records of the
  // list itself. They are filled in the same loop, because each record needs the offset of its
  // local header.
  const [files, directory]: [Buffer[], Buffer[]] = [[], []];
  let offset = 0;
  for (const {
    name,
    content = Buffer.from('x'),
    size = content.length,
    checksum = crc32(content),
    isUtf8,
    method = 8,
    packed = deflateRawSync(content),
  } of entries) {
    const rawName = Buffer.from(name);
    // These 26 bytes are the same in the local header and in the record of the list, so they are
    // built once. The bytes not written, such as the time and the length of extra fields, stay
    // zero.
    const head = Buffer.alloc(26);
    head.writeUInt16LE(20, 0);
    head.writeUInt16LE(isUtf8 ? 0x800 : 0, 2);
    head.writeUInt16LE(method, 4);
    head.writeUInt32LE(checksum, 10);
    head.writeUInt32LE(packed.length, 14);
    head.writeUInt32LE(size, 18);
    head.writeUInt16LE(rawName.length, 22);
    const tail = Buffer.alloc(14);
    // The record of the list ends with the place of the local header. The offset must be written
    // before it is advanced below.
    tail.writeUInt32LE(offset, 10);
    directory.push(Buffer.from('504b01021400', 'hex'), head, tail, rawName);
    files.push(Buffer.from('504b0304', 'hex'), head, rawName, packed);
    // A local header takes 4 bytes of signature and the 26 of "head". The name "a" with the
    // content "x", which deflates to 3 bytes, moves the next file by 30 + 1 + 3 = 34.
    offset += 30 + rawName.length + packed.length;
  }
  const list = Buffer.concat(directory);
  // The end of the archive in ZIP64 format, which allows any number of files: end record, its locator and the old end record.
  const end = Buffer.alloc(56 + 20 + 22);
  // Pairs of a place in "end" and its value. The second record starts at 56 and the third at 56 +
  // 20 = 76. Counts and offsets have 64 bits, of which the lower 32 are written and the upper ones
  // stay zero.
  for (const [place, value] of [
    [0, 0x06064b50],
    [32, announced],
    [48, offset],
    [56, 0x07064b50],
    [64, offset + list.length],
    [76, 0x06054b50],
  ] as const) {
    end.writeUInt32LE(value, place);
  }
  return aFile('чужой.zip', Buffer.concat([...files, list, end]));
}

it('gives back every byte of files that have the same name, under names in any letters', async () => {
  // One content that shrinks well, one that cannot shrink, and an empty one. The text alone has
  // 50,000 × 16 = 800,000 bytes, so the limit of 310,000 below holds only if it is compressed and
  // the random bytes hardly grow.
  const contents = [Buffer.from('Договор\r\n'.repeat(50_000)), randomBytes(300_000), Buffer.alloc(0)];
  const names = ['а/«Ромашка» 50% №1.tar.gz', 'б/«Ромашка» 50% №1.tar.gz', 'C:\\пусто'];
  const files = names.map((name, i) => aFile(name, contents[i]));
  const archive = await archiveFiles(files, folder);
  expect(readFileSync(archive).length).toBeLessThan(310_000);
  // The names must differ, because other programs would overwrite one file with the other.
  expect(readFileSync(archive).includes('№1(1).tar.gz')).toBe(true);
  const paths = await unzip(archive, target);
  expect(paths.map((path) => basename(path))).toEqual([
    '«Ромашка» 50% №1.tar.gz',
    '«Ромашка» 50% №1(1).tar.gz',
    'C--пусто',
  ]);
  expect(paths.map((path, index) => readFileSync(path).equals(contents[index]!))).toEqual([true, true, true]);
  // The first call has taken the plain name, so the second archive gets a number instead of
  // replacing it.
  expect(basename(await archiveFiles(files, folder))).toBe('archived(1).zip');
  expect(basename(await archiveFiles(files, folder, { isNamedAfterFirst: true }))).toBe(
    '«Ромашка» 50% №1.tar.gz.zip',
  );
  // A single file gives its name to the archive even without the option. The name is kept as it is
  // on disk, with colon and backslash.
  expect(basename(await archiveFiles(files.slice(2), folder))).toBe('C:\\пусто.zip');
});

it('gives up all files that are being unpacked when it is stopped, and leaves nothing of them', async () => {
  // Random bytes do not shrink, so there are 80 MB to write, enough for the signal to come while
  // files are still open.
  const files = Array.from({ length: 8 }, (_, number) => aFile(`${number}.mp4`, randomBytes(10_000_000)));
  const archive = await archiveFiles(files, folder);
  for (const ms of [20, 40, 60]) {
    const unpacking = withAbortSignal(AbortSignal.timeout(ms), () => unzip(archive, target));
    await expect(unpacking).rejects.toMatchObject({ title: /^Не удалось разархивировать/ });
    // Read right after the rejection: the partial files must be gone before the promise settles,
    // not some time later.
    expect(readdirSync(target)).toEqual([]);
  }
});

it('leaves no archive when a file cannot be read, and names that file', async () => {
  // A folder exists but cannot be read like a file, so it fails at another point than a missing
  // path does.
  const folderInPlace = join(folder, 'out');
  for (const [name, path] of [
    ['нет', join(folder, 'нет')],
    ['out', folderInPlace],
  ]) {
    // The readable file comes first, so the failure arises when there is already something to
    // archive.
    await expect(archiveFiles([aFile('a', randomBytes(100_000)), path!], target)).rejects.toMatchObject({
      title: `Ошибка архивирования: не удалось обработать файл ${name}`,
    });
  }
  expect(readdirSync(target)).toEqual([]);
  // Here the place for the archive is missing, not a source, so the title names no file.
  await expect(archiveFiles([aFile('a')], join(folder, 'нет'))).rejects.toMatchObject({
    title: 'Не удалось выполнить архивирование',
  });
});

describe('an archive from outside', () => {
  it('puts nothing outside the target folder, and gives each file a usable name', async () => {
    // The length limit is 255 bytes, and a Cyrillic letter takes 2. So 125 letters and ".pdf" make
    // 254, and 123 letters with ".pdf.sig" also 254. With "(1)", 123 letters would make 246 + 3 +
    // 8 = 257, so one letter more is dropped. The order of the rows matters: "-" is already taken
    // by "a/." when the empty name asks for it.
    const names: readonly [ForgedEntry['name'], string][] = [
      ['../../вверх.txt', 'вверх.txt'],
      ['/etc/passwd', 'passwd'],
      ['C:\\Windows\\win.ini', 'win.ini'],
      ['a/..', '--'],
      ['a/.', '-'],
      ['', '-(1)'],
      ['x:y\0z', 'x-y-z'],
      ['nul.txt', 'nul-.txt'],
      [`${'я'.repeat(200)}.pdf`, `${'я'.repeat(125)}.pdf`],
      // The name of a signature must still match its document.
      [`${'ю'.repeat(125)}.pdf`, `${'ю'.repeat(123)}.pdf`],
      [`${'ю'.repeat(125)}.pdf.sig`, `${'ю'.repeat(123)}.pdf.sig`],
      [`b/${'э'.repeat(123)}.pdf`, `${'э'.repeat(123)}.pdf`],
      [`c/${'э'.repeat(123)}.pdf`, `${'э'.repeat(122)}(1).pdf`],
      [`c/${'э'.repeat(123)}.pdf.sig`, `${'э'.repeat(122)}(1).pdf.sig`],
      [encode('Папка/Отчёт №5.doc', 'cp866'), 'Отчёт №5.doc'],
      [encode('сад', 'cp866'), 'сад'],
      [encode('Акт «Ромашка» — копия.doc', 'win1251'), 'Акт «Ромашка» — копия.doc'],
      ['договор\u202Efdp.exe', 'договорfdp.exe'],
      ['Маша — «да»', 'Маша — «да»'],
      ['№5', '№5'],
    ];
    // The folder and the three metadata files must yield no path. Most names carry no UTF-8 flag
    // and have to be recognised: "№5" in UTF-8 reads as "тДЦ5" in code page 866, which is refused
    // because a capital follows a small letter.
    const archive = forge([
      { name: 'a/' },
      ...['__MACOSX/._Договор.pdf', 'b/._Договор.pdf', 'b/.DS_Store'].map((name) => ({ name })),
      ...names.map(([name]) => ({ name })),
      { name: 'é', isUtf8: true },
    ]);
    const paths = await unzip(archive, target);
    expect(paths.map((path) => basename(path))).toEqual([...names.map(([, name]) => name), 'é']);
    // As many files as paths: no two entries were written to the same place, and none went
    // elsewhere.
    expect(readdirSync(target)).toHaveLength(paths.length);
    expect(readdirSync(folder).sort()).toEqual(['out', 'чужой.zip']);
  });

  it('is refused before anything is written when it would fill the disk', async () => {
    // Five entries that state 1 GiB each but hold one byte. The refusal must come from the stated
    // sizes, as the real data would fit.
    const bomb = forge(Array.from({ length: 5 }, (_, i) => ({ name: `${i}`, size: 2 ** 30 })));
    await expect(unzip(bomb, target)).rejects.toMatchObject({
      title: 'Не удалось разархивировать файл чужой.zip',
      text: expect.stringContaining('unzip: Архив подозрительно сжат') as string,
    });
    // The list has one entry but announces a million, so the number is checked before the entries
    // are read.
    const crowd = forge([{ name: 'a' }], 1_000_000);
    await expect(unzip(crowd, target)).rejects.toMatchObject({
      text: 'unzip: В архиве слишком много файлов: 1000000',
    });
    expect(readdirSync(target)).toEqual([]);
  });

  it('gives all files but damaged ones, and names these', async () => {
    // The content has 16 bytes, so a stated size of 5 is too small and one of 50 too large.
    const content = Buffer.from('документ');
    for (const [damage, reason] of [
      [{ checksum: 1 }, 'содержимое архива повреждено'],
      [{ method: 14 }, 'архив сжат способом, который программа не поддерживает'],
      [{ size: 5 }, 'содержимое архива повреждено: too many bytes'],
      [{ size: 50 }, 'содержимое архива повреждено: not enough bytes'],
      [{ size: 50, method: 0, packed: content }, 'содержимое архива повреждено'],
      [{ packed: Buffer.from('no deflated data') }, 'содержимое архива повреждено: invalid'],
    ] as const) {
      const damaged = { content, ...damage };
      // The damaged file stands between two good ones, which shows that unpacking goes on after
      // it.
      const archive = forge([{ name: 'a' }, { name: 'x/б.pdf', ...damaged }, { name: 'c' }]);
      const found: string[] = [];
      await expect(unzip(archive, target, async (path) => void found.push(path))).rejects.toMatchObject({
        text: expect.stringContaining(`unzip: Не извлечены «б.pdf»: ${reason}`) as string,
      });
      // The callback gets the good files in the order of the archive, although the call as a whole
      // rejects.
      expect(found.map((path) => basename(path))).toEqual(['a', 'c']);
      expect(readdirSync(target).sort()).toEqual(['a', 'c']);
      // Otherwise "a" and "c" would be taken in the next round, and the new files would get
      // numbers.
      for (const path of found) rmSync(path);
      // When the only file is damaged, nothing was extracted, and the message gives the reason
      // without a list of names.
      await expect(unzip(forge([{ name: 'b', ...damaged }]), target)).rejects.toMatchObject({
        text: expect.not.stringContaining('Не извлечены') as string,
      });
    }
  });

  it('gives the files before a damaged place of its list, and says that there are more', async () => {
    const archive = forge([{ name: 'a' }, { name: 'b', checksum: 1 }, { name: 'c' }]);
    const bytes = readFileSync(archive);
    // Breaks the signature of the last record, that of "c". The list can be read up to "b", whose
    // checksum is wrong, so one message has to tell of both troubles.
    bytes[bytes.lastIndexOf(Buffer.from('504b0102', 'hex'))] = 0;
    writeFileSync(archive, bytes);
    await expect(unzip(archive, target)).rejects.toMatchObject({
      text: expect.stringMatching(/^unzip: Не извлечены «b»: .*\. Извлечены не все файлы/) as string,
    });
    expect(readdirSync(target)).toEqual(['a']);
    // The archive contains more files than it states.
    await expect(unzip(forge([{ name: 'd' }, { name: 'e' }], 1), target)).rejects.toMatchObject({
      text: expect.stringContaining('unzip: Извлечены не все файлы') as string,
    });
    // "d" is kept although the call rejects. "e" lies beyond the announced number and is not
    // extracted.
    expect(readdirSync(target)).toEqual(['a', 'd']);
  });
});
