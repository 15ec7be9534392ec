import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { chmod, copyFile, link, lstat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { restoreOwnership } from '../../../platform/files/restoreOwnership';
import { makeFilesWritable } from '../../../platform/files/makeWritable';
import { ONE_DAY } from '../../constants';
import { DEFAULT_DOCUMENTS_DIR, PATH_TO_APP_DATA_DIR, PATH_TO_DB_DIR, TEMP_DIR } from '../../constants/paths';
import {
  addIndexForFileAtPath,
  addIndexIfFileExists,
  cleanFileName,
  copyFilePromise,
  copyWithSignatures,
  emptyTempDir,
  fillNewFile,
  flushToDisk,
  getFileInfo,
  renameAllNoReplace,
  hasSignatureExtension,
  importXsd,
  inTempSubfolder,
  isFileExistsAndSame,
  joinInside,
  MAIL_TEMP_DIRS,
  keepTempDirAlive,
  makeDefaultDirsSync,
  makeTempSubfolder,
  moveFilePromise,
  resolveFileNames,
  removeTempSubfolder,
  removeTempSubfoldersOf,
  replaceUnchanged,
  partialPathFor,
  writeNewFile,
} from '.';

vi.mock('node:fs/promises', async (original) => {
  const actual = await original<typeof import('node:fs/promises')>();
  const { chmod, copyFile, link, lstat } = actual;
  return {
    ...actual,
    ...{ chmod: vi.fn(chmod), copyFile: vi.fn(copyFile), link: vi.fn(link), lstat: vi.fn(lstat) },
  };
});

vi.mock('./flushToDisk', async (original) => {
  const actual = await original<typeof import('./flushToDisk')>();
  return { ...actual, flushToDisk: vi.fn(actual.flushToDisk) };
});

const newFolder = () => mkdtempSync(join(tmpdir(), 'x.y'));

it('replaces and copies files where all belong to somebody else, who alone may set their mode', async () => {
  const path = join(newFolder(), 'a.sig');
  writeFileSync(path, 'a');
  // The group of the colleagues, who must still be able to read the file.
  const group = process.getuid!() === 0 ? 100 : process.getgroups!().at(-1)!;
  chownSync(path, -1, group);
  const refusal = Object.assign(new Error('operation not permitted'), { code: 'EPERM' });
  vi.mocked(chmod).mockRejectedValue(refusal);
  vi.mocked(copyFile).mockRejectedValue(refusal);
  await replaceUnchanged(await getFileInfo(path), (part) => Promise.resolve(writeFileSync(part, 'b')));
  expect(statSync(path).gid).toBe(group);
  const copies = [
    await copyFilePromise(path, newFolder()),
    ...(await copyWithSignatures([path], newFolder(), (file) => file)),
  ];
  vi.mocked(chmod).mockReset();
  vi.mocked(copyFile).mockReset();
  expect([path, ...copies].map((file) => readFileSync(file, 'utf8'))).toEqual(['b', 'b', 'b']);
});

describe('free names', () => {
  it.each([
    ['a.pdf.sig', 'a(1).pdf.sig'],
    ['report', 'report(1)'],
    ['.profile', '.profile(1)'],
    ['Акт от 31.12.2026.pdf.sig', 'Акт от 31.12.2026(1).pdf.sig'],
    ['Акт от 31.12.2026(2)(1).xml', 'Акт от 31.12.2026(2)(1)(1).xml'],
    ['Справка. Петров И.И.docx', 'Справка. Петров И.И(1).docx'],
    ['архив.7z.001', 'архив(1).7z.001'],
    ['a.pdf.sig (1)', 'a(1).pdf.sig (1)'],
    ['Акт за 2026 г. (1).pdf', 'Акт за 2026 г. (1)(1).pdf'],
  ])('%s becomes %s', async (name, next) => {
    const folder = newFolder();
    writeFileSync(join(folder, name), '');
    expect(await addIndexIfFileExists(join(folder, name))).toBe(join(folder, next));
  });

  it('fills the first gap, and puts the counter of a letter before its last extension', async () => {
    const folder = newFolder();
    for (const name of ['a.sig', 'a(1).sig', 'a(3).sig', '4711.0815.eml'])
      writeFileSync(join(folder, name), '');
    expect(await addIndexIfFileExists(join(folder, 'a.sig'))).toBe(join(folder, 'a(2).sig'));
    expect(await addIndexForFileAtPath('4711.0815.eml', folder, true)).toBe('4711.0815 (1).eml');
  });

  it('stand for whole files only, whatever ends the work on them', async () => {
    const folder = newFolder();
    const seen: string[] = [];
    const write = (part: string) => {
      writeFileSync(part, 'x');
      seen.push(...readdirSync(folder));
    };
    expect(basename(await fillNewFile(join(folder, 'a.enc'), async (part) => write(part)))).toBe('a.enc');
    expect(seen).toEqual([expect.stringMatching(/^\.[\da-f-]+\.part$/)]);
    const failing = fillNewFile(join(folder, 'b.enc'), async (part) => {
      write(part);
      throw new Error('Нет места');
    });
    await expect(failing).rejects.toThrow('Нет места');
    expect(readdirSync(folder)).toEqual(['a.enc']);
  });

  it('go to all of several files, or to none', async () => {
    const folder = newFolder();
    const [a, b, c] = ['a', 'b', 'c'].map((name) => join(folder, name));
    const parts = [await partialPathFor(a!), await partialPathFor(b!), await partialPathFor(c!)] as const;
    for (const path of [...parts, c!]) writeFileSync(path, basename(path));
    const before = readdirSync(folder);
    const naming = renameAllNoReplace([a!, b!, c!].map((name, index) => [parts[index]!, name]));
    await expect(naming).rejects.toMatchObject({ code: 'EEXIST' });
    expect(readdirSync(folder)).toEqual(before);
    expect(parts.map((path) => readFileSync(path, 'utf8'))).toEqual(parts.map((path) => basename(path)));
  });

  it('are cleared of what a killed process has left', async () => {
    const folder = newFolder();
    const own = basename(await partialPathFor(join(newFolder(), 'a')));
    const of = (pid: number) => own.replace(`${process.pid}`, `${pid}`);
    const dead = spawnSync('true').pid;
    const onOtherComputer = `.${dead}-0af-1.part`;
    for (const name of [of(dead), of(process.ppid), onOtherComputer]) writeFileSync(join(folder, name), '');
    await writeNewFile(join(folder, 'a'), '');
    expect(readdirSync(folder).toSorted()).toEqual([of(process.ppid), onOtherComputer, 'a'].toSorted());
  });

  it('share a number when they belong together, and are no two alike in any letters', async () => {
    const paths = ['1/а.txt', '2/а.txt.sig', '2/а.txt', '3/А.TXT', '3/б.txt', '1/а.txt'];
    const expected = ['а.txt', 'а(1).txt.sig', 'а(1).txt', 'А(2).TXT', 'б.txt', 'а(3).txt'];
    expect(await resolveFileNames(paths)).toEqual(expected);
    const folder = newFolder();
    writeFileSync(join(folder, 'а.txt.sig'), '');
    expect(await resolveFileNames(paths.slice(0, 3), folder)).toEqual(['а.txt', 'а(1).txt.sig', 'а(1).txt']);
    writeFileSync(join(folder, 'а(1).txt'), '');
    expect(await resolveFileNames(paths.slice(1, 3), folder)).toEqual(['а(2).txt.sig', 'а(2).txt']);
    // With many files, the folder is read only once, but the names must be the same. Also for a document whose name matches
    // another document's signature.
    writeFileSync(join(folder, 'в.txt.sig'), '');
    const others = Array.from({ length: 100 }, (_, i) => `4/${i}.txt`);
    const many = [...paths.slice(1, 3), '3/в.txt', ...others];
    const found = await resolveFileNames(many, folder, () => Promise.resolve(true));
    expect(found).toEqual(['а(2).txt.sig', 'а(2).txt', 'в(1).txt', ...others.map((path) => basename(path))]);
    // The second signature of a document must not match another document.
    const twice = ['1/а.txt', '2/а.txt', '3/а(1).txt.sig', '3/а.txt', '3/а.txt.sig'];
    expect((await resolveFileNames(twice)).slice(2)).toEqual(['а(2)(1).txt.sig', 'а(2).txt', 'а(2).txt.sig']);
    // macOS stores "й" as two characters.
    const fromMac = ['1/й.txt'.normalize('NFD'), '1/й.txt.sig', '2/й.txt'];
    expect(await resolveFileNames(fromMac)).toEqual(['й.txt', 'й.txt.sig', 'й(1).txt']);
    // Both signatures are in other folders than their documents, and one belongs to another document of the same name.
    const apart = ['1/а.txt.sig', '2/подписи/а.txt.p7s', '2/а.txt'];
    const isOthers = (signature: string, document: string) => Promise.resolve(signature[0] !== document[0]);
    expect(await resolveFileNames(apart, undefined, isOthers)).toEqual([
      'а.txt.sig',
      'а.txt.p7s',
      'а(1).txt',
    ]);
  });

  it('keeps every one of many files written under one name at once', async () => {
    const path = join(newFolder(), 'image.png');
    const texts = Array.from({ length: 20 }, (_, index) => `picture ${index}`);
    const paths = await Promise.all(texts.map((text) => writeNewFile(path, text)));
    expect(paths.map((written) => readFileSync(written, 'utf8'))).toEqual(texts);
  });

  it('are found without a look at all that many files of one name have', async () => {
    const [source, folder] = [join(newFolder(), 'archived.zip'), newFolder()];
    writeFileSync(source, 'x');
    const copy = async () => basename((await copyWithSignatures([source], folder, (path) => path))[0]!);
    const create = async () => basename(await writeNewFile(join(folder, 'archived.zip'), 'x'));
    for (let count = 0; count < 30; count++) await (count % 2 ? copy() : create());
    for (const make of [copy, create]) {
      vi.mocked(link).mockClear();
      vi.mocked(lstat).mockClear();
      expect(await make()).toBe(make === copy ? 'archived(30).zip' : 'archived(31).zip');
      expect(vi.mocked(link).mock.calls.length + vi.mocked(lstat).mock.calls.length).toBeLessThan(10);
    }
  });
});

it('copies and moves beside a file of the same name and leaves nothing after a failure', async () => {
  const [from, to] = [newFolder(), newFolder()];
  const file = join(from, 'a.txt');
  writeFileSync(file, 'new');
  writeFileSync(join(to, 'a.txt'), 'old');
  expect(await isFileExistsAndSame(file, to)).toBeUndefined();
  expect(basename(await copyFilePromise(file, to))).toBe('a(1).txt');
  expect(basename(await moveFilePromise(file, to))).toBe('a(2).txt');
  expect(existsSync(file)).toBe(false);
  await expect(moveFilePromise(file, to)).rejects.toMatchObject({
    title: `Не удалось скопировать файл ${join(to, 'a.txt')}`,
    text: expect.stringMatching(/^moveFilePromise: ENOENT/),
  });
  expect(readdirSync(to)).toHaveLength(3);
  expect(await isFileExistsAndSame(join(to, 'a(1).txt'), to)).toMatchObject({ size: 3, extname: '.txt' });
  // The user has deleted the Archive, and then saves a file there.
  const saved = await copyFilePromise(join(to, 'a.txt'), DEFAULT_DOCUMENTS_DIR);
  expect(saved).toBe(join(DEFAULT_DOCUMENTS_DIR, 'a.txt'));
});

it('moves a file to another disk only once its copy is safe there', async () => {
  const file = join(newFolder(), 'a.txt');
  const memory = mkdtempSync('/dev/shm/x.y');
  writeFileSync(file, 'a', { mode: 0o400 });
  vi.mocked(flushToDisk).mockRejectedValueOnce(new Error('EIO'));
  await expect(moveFilePromise(file, memory)).rejects.toMatchObject({ text: expect.stringContaining('EIO') });
  expect([existsSync(file), readdirSync(memory)]).toEqual([true, []]);
  expect(readFileSync(await moveFilePromise(file, memory), 'utf8')).toBe('a');
  expect(existsSync(file)).toBe(false);
  rmSync(memory, { recursive: true });
  // `/dev/null` cannot be flushed, like files in some shared folders. This must not be an error.
  await flushToDisk('/dev/null');
});

it('says which file has no properties to show', async () => {
  await expect(getFileInfo('/none')).rejects.toMatchObject({
    title: 'Не удалось получить свойства файла: /none',
    timestamp: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
  });
});

it.each([
  ['<x/y.z>', '-x-y.z-'],
  ['..', '--'],
  ['../../.bashrc', '..-..-.bashrc'],
  ['nul.txt', 'nul-.txt'],
  ['договор\u202Efdp.exe', 'договорfdp.exe'],
  ['nullable.txt', 'nullable.txt'],
  [`${'ж'.repeat(300)}.pdf`, `${'ж'.repeat(108)}.pdf`],
  [`${'ж'.repeat(300)}.pdf.sig`, `${'ж'.repeat(108)}.pdf.sig`],
])('makes one path component of %s', (name, cleaned) => expect(cleanFileName(name)).toBe(cleaned));

it.each(['', '.', '..', '../b', 'a/../..', 'a/\0'])('keeps the path "%s" from leaving its folder', (path) => {
  expect(() => joinInside('/data/a', path)).toThrow('вне папки');
});

it.each([
  ['FILE.SIG', true],
  ['x.P7S', true],
  ['y.Bin', true],
  ['a.sig.txt', false],
])('a signature by name: %s is %s', (name, isOne) => expect(hasSignatureExtension(name)).toBe(isOne));

describe('data folders', () => {
  it.runIf(process.getuid?.() === 0)(
    'go to their user after a start with the rights of the administrator',
    () => {
      const home = newFolder();
      chownSync(home, 1234, 1234);
      const folder = join(home, '.Ostrel');
      const [mine, linked, others] = ['mine', 'linked', 'others'].map((name) => join(folder, name, 'a.txt'));
      for (const path of [mine!, others!]) {
        mkdirSync(dirname(path), { recursive: true });
        writeFileSync(path, 'a');
      }
      chownSync(others!, 77, 77);
      const elsewhere = join(newFolder(), 'a.txt');
      writeFileSync(elsewhere, 'a');
      symlinkSync(dirname(elsewhere), dirname(linked!));
      linkSync(elsewhere, join(folder, 'same.txt'));
      restoreOwnership(folder);
      const owners = [folder, dirname(mine!), mine!, others!, elsewhere].map((path) => statSync(path).uid);
      expect(owners).toEqual([1234, 1234, 1234, 77, 0]);
    },
  );

  it('are for the owner only, also when they were open before', () => {
    const folders = [TEMP_DIR, PATH_TO_APP_DATA_DIR, PATH_TO_DB_DIR, DEFAULT_DOCUMENTS_DIR];
    for (const folder of folders) {
      mkdirSync(folder, { recursive: true });
      chmodSync(folder, 0o555);
    }
    // Files that were restored from a CD are read-only.
    const month = join(DEFAULT_DOCUMENTS_DIR, '2027', '01');
    const file = join(month, 'a.txt');
    mkdirSync(month, { recursive: true });
    writeFileSync(file, '', { mode: 0o444 });
    chmodSync(month, 0o555);
    makeDefaultDirsSync();
    makeDefaultDirsSync();
    expect(statSync(file).mode & 0o777).toBe(0o600);
    for (const folder of [...folders, month]) expect(statSync(folder).mode & 0o777).toBe(0o700);
    // Some file managers make only the copied folders writable, not the files.
    writeFileSync(join(PATH_TO_APP_DATA_DIR, 'secret.key'), '', { mode: 0o444 });
    chmodSync(file, 0o444);
    makeFilesWritable(PATH_TO_APP_DATA_DIR);
    expect(statSync(file).mode & 0o777).toBe(0o600);
  });

  it('look used to the system as long as the program runs, which clears its temp folder', async () => {
    makeDefaultDirsSync();
    utimesSync(TEMP_DIR, 0, 0);
    vi.useFakeTimers({ toFake: ['setInterval'] });
    keepTempDirAlive();
    const isFresh = () => statSync(TEMP_DIR).mtimeMs > 0;
    await vi.waitUntil(isFresh);
    utimesSync(TEMP_DIR, 0, 0);
    vi.advanceTimersByTime(ONE_DAY);
    await vi.waitUntil(isFresh);
    vi.useRealTimers();
  });

  it("removes one tab's folder and refuses names that reach further", async () => {
    const [one, other] = [
      await makeTempSubfolder('processResult3'),
      await makeTempSubfolder('processResult4'),
    ];
    for (const name of ['', '..', '../x', '.'])
      await expect(removeTempSubfolder(name)).rejects.toThrow('Недопустимое');
    await removeTempSubfolder('processResult3');
    expect([existsSync(one), existsSync(other)]).toEqual([false, true]);
    const opened = mkdtempSync(MAIL_TEMP_DIRS);
    writeFileSync(join(opened, 'a.pdf'), '', { mode: 0o400 });
    await emptyTempDir();
    expect([readdirSync(TEMP_DIR), existsSync(opened)]).toEqual([[], false]);
  });

  it('lose what a process was working in when it dies', async () => {
    await inTempSubfolder(async (folder) => {
      const other = await makeTempSubfolder('print-1');
      await removeTempSubfoldersOf(process.pid);
      expect([folder, other].map(existsSync)).toEqual([false, true]);
    });
  });

  it('adds a missing schema and keeps one that the user has', async () => {
    const [shipped, own] = [newFolder(), newFolder()];
    for (const name of ['A.xsd', 'B.xsd', 'readme.txt']) writeFileSync(join(shipped, name), 'shipped');
    writeFileSync(join(own, 'A.xsd'), 'own');
    await importXsd(shipped, own);
    expect(readdirSync(own)).toEqual(['A.xsd', 'B.xsd']);
    expect(readFileSync(join(own, 'A.xsd'), 'utf8')).toBe('own');
  });
});
