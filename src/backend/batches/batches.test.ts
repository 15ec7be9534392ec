import { randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { DataFormat } from '../../../platform/crypto';
import { TestAuthority, testWorld, type Holder } from '../../../platform/crypto/test/openssl';
import { installHolder } from '../../../platform/crypto/test/providerFolder';
import { causeInWords } from '../../shared/text/causeInWords';
import type { ProcessFileRequest, ProcessFileResult } from '../../types/batches';
import type { ServiceResult } from '../../types/errors';
import type { PkiItem } from '../../types/pkiItem';
import type { ResultFileInfo } from '../../types/processing';
import type { SignerProps } from '../../types/signatures';
import { makeTempSubfolder } from '../files';
import { openOperations } from '../crypto/signing.fixture';

const encrypting = vi.hoisted(() => ({ failsFor: '' }));
vi.mock('../crypto/encryptFile', async (original) => {
  const actual = await original<typeof import('../crypto/encryptFile')>();
  const encryptFile: typeof actual.encryptFile = (order) =>
    basename(order.filePath) === encrypting.failsFor
      ? Promise.reject(new Error('EIO: i/o error, write'))
      : actual.encryptFile(order);
  return { ...actual, encryptFile };
});

/** Simulates other programs that change a document while it is being stamped. */
const stamping = vi.hoisted((): { meanwhile?: () => void; isDriveReadOnly?: boolean } => ({}));
vi.mock('../crypto/stampToFile', async (original) => {
  const actual = await original<typeof import('../crypto/stampToFile')>();
  const stampToFile: typeof actual.stampToFile = async (order) => {
    if (stamping.isDriveReadOnly && !order.folder) throw Object.assign(new Error('EROFS'), { code: 'EROFS' });
    const copy = await actual.stampToFile(order);
    stamping.meanwhile?.();
    return copy;
  };
  return { ...actual, stampToFile };
});

type Functions = typeof import('./processFile') & typeof import('./reverseProcessFile');
let functions: Functions;
let getSignProps: Awaited<ReturnType<typeof openOperations>>['getSignProps'];
let [ivan, anna]: PkiItem[] = [];
let folder: string;

beforeAll(async () => {
  ({ getSignProps } = await openOperations());
  functions = { ...(await import('./processFile')), ...(await import('./reverseProcessFile')) };
  const world = testWorld();
  [ivan, anna] = [world.ivan, world.anna512].map((holder: Holder) => {
    const certificate = installHolder(holder);
    return { subjectName: certificate.subjectName, x509: certificate.export(DataFormat.PEM).toString() };
  });
});
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'batch.'));
});

const at = (...names: string[]): string => join(folder, ...names);
const aFile = (path: string, content: string | Uint8Array = `Текст файла ${path}`): string => {
  mkdirSync(at(path, '..'), { recursive: true });
  writeFileSync(at(path), content);
  return at(path);
};
const aFolder = (name: string): string => {
  mkdirSync(at(name));
  return at(name);
};

/** Runs a batch like the page does. Returns the messages to the page by channel. */
async function run(
  paths: readonly string[],
  settings: Partial<ProcessFileRequest>,
  {
    stop,
    onFile,
    requests: ofEach = [],
  }: {
    readonly stop?: AbortSignal;
    readonly onFile?: () => void;
    readonly requests?: readonly Partial<ProcessFileRequest>[];
  } = {},
) {
  const heard: [string, unknown][] = [];
  const requests = paths.map((filePath, index) => ({
    processOperations: { sign: true },
    signCert: ivan,
    encryptCerts: [ivan!, anna!],
    tmpDirName: basename(folder),
    filePath,
    callbackChannel: `/${index}`,
    signParams: { signType: 'attached' as const, settingsCMS: {} },
    encryptParams: {},
    ...settings,
    ...ofEach[index],
  }));
  const tell = (channel: string, data: unknown): void => {
    heard.push([channel, data]);
    onFile?.();
  };
  await functions.processFile(requests, tell, stop);
  const files = heard.filter(([channel]) => /^processFile::\//.test(channel));
  expect(files.map(([channel]) => channel)).toEqual(
    requests.map(({ callbackChannel }) => `processFile::${callbackChannel}`),
  );
  const [lastChannel, result] = heard.at(-1) as [string, ProcessFileResult];
  expect(lastChannel).toBe('processFile::result/0');
  return {
    files: files.map(([, message]) => message as ServiceResult<ResultFileInfo[]>),
    result,
  };
}

const names = (files: readonly { readonly path: string }[] = []) => files.map(({ path }) => basename(path));

/** Extracts a file step by step, like the page does. Returns the innermost files. */
async function takeApart(path: string): Promise<string[]> {
  const heard: Record<string, unknown> = {};
  const request = {
    filePath: path,
    callbackChannel: '/',
    tmpDirName: `reverse${basename(folder)}`,
  };
  const batch = { files: [request], unzipNeeded: path.endsWith('.zip') };
  await functions.reverseProcessFile(batch, (channel, data) => (heard[channel] = data));
  const { data = [] } = heard['reverseProcessFile::/'] as ServiceResult<ResultFileInfo[]>;
  const found: string[] = [];
  for (const inside of data.slice(1)) found.push(...(await takeApart(inside.path)));
  return found.length > 0 ? found : [path];
}

async function aMixedLot() {
  const pdf = await PDFDocument.create();
  pdf.addPage();
  const contents = {
    'договор.pdf': Buffer.from(await pdf.save()),
    'текст.txt': Buffer.from('Привет\r\n'),
    'видео.mp4': randomBytes(30_000_000),
    'Отчёт «Ромашка» №1.tar.gz': randomBytes(1000),
    'другая/текст.txt': Buffer.from('Второй текст'),
  };
  const paths = Object.entries(contents).map(([name, content]) => aFile(name, content));
  return { paths, contents: Object.values(contents) };
}

/** A stamp of one white pixel. */
const STAMP: Partial<ProcessFileRequest> = {
  isAddStampToPdf: true,
  imageArea: {
    pagesSelection: 'all',
    pdfMarkedArea: {
      pdfToImg:
        'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAG7buVgAAAABJRU5ErkJggg==',
    },
  },
};

describe('a batch that signs, stamps, archives, encrypts, copies and deletes', () => {
  const whole = (): Partial<ProcessFileRequest> => ({
    processOperations: { sign: true, archiving: true, encrypt: true },
    selectedPath: aFolder('готово'),
    pathCopy: aFolder('копии'),
    deleteSourceFiles: true,
    pathToMCHD: aFile('доверенность.xml'),
    pathsToMCHDSigns: [aFile('доверенность.xml.sig', 'подпись')],
    ...STAMP,
  });

  it.each(['attached', 'detached'] as const)('gives back every byte (%s)', async (signType) => {
    const { paths, contents } = await aMixedLot();
    const signParams = { signType, settingsCMS: {} };
    const { files, result } = await run(paths, { ...whole(), signParams });
    expect(files.map(({ errorMsgs }) => errorMsgs)).toEqual(paths.map(() => undefined));
    expect(result).toMatchObject({
      resultStatus: 'Операция выполнена успешно',
      isArchivingSuccessfull: true,
      archive: { errors: [] },
    });
    expect(names(result.archive.archives)).toEqual(['archived.zip.enc', 'archived.zip.enc']);
    expect(readdirSync(folder).sort()).toEqual([
      'готово',
      'доверенность.xml',
      'доверенность.xml.sig',
      'другая',
      'копии',
    ]);

    const found = await takeApart(result.archive.archives[1]!.path);
    const bytes = found.map((path) => readFileSync(path));
    for (const content of contents) expect(bytes.some((some) => some.equals(content))).toBe(true);
    const signatures = found.filter((path) => path.endsWith('.sig') && !path.includes('доверенность'));
    expect(found).toHaveLength(contents.length + 3 + signatures.length);
    expect(signatures).toHaveLength(signType === 'detached' ? contents.length : 0);
    for (const path of signatures) {
      expect(await getSignProps(path), path).toMatchObject([{ isValid: true }]);
    }
  });

  it('gives up nothing when one file fails', async () => {
    const { paths } = await aMixedLot();
    const { files, result } = await run([...paths, at('нет.txt')], whole());
    expect(files.at(-1)).toMatchObject({
      errorMsgs: [{ title: 'Не удалось открыть файл нет.txt', service: 'Документы', operation: 'Подпись' }],
    });
    expect(result.resultStatus).toBe('Операция выполнена с ошибками');
    expect(result.archive.errors).toMatchObject([
      { title: 'Архив не создан', text: 'Не обработано файлов: 1 из 6', operation: 'Архивирование' },
    ]);
    expect([readdirSync(at('готово')), readdirSync(at('копии'))]).toEqual([[], []]);
    expect(paths.filter((path) => !existsSync(path))).toEqual([]);
  });
});

it.each([{ sign: true }, { encrypt: true }, { archiving: true }])(
  'says that the folder for the results is missing, not the file: %o',
  async (processOperations) => {
    const { files, result } = await run([aFile('a.txt')], { processOperations, selectedPath: at('нет') });
    const [error] = [...(files[0]!.errorMsgs ?? []), ...result.archive.errors];
    expect(causeInWords(error!)).toBe('Папка для сохранения результатов не найдена');
  },
);

it.each(['closed', 'gone'] as const)('deletes nothing without its archive: %s', async (reason) => {
  const { paths } = await aMixedLot();
  const before = readdirSync(folder);
  const selectedPath = reason === 'gone' ? at('нет') : aFolder('готово');
  const processOperations = { sign: true, archiving: true, encrypt: true };
  const stop = new AbortController();
  const onFile = () => reason === 'closed' && stop.abort();
  const settings = { processOperations, deleteSourceFiles: true, selectedPath };
  const { result } = await run(paths, settings, { stop: stop.signal, onFile });
  expect(result).toMatchObject({
    resultStatus: 'Операция выполнена с ошибками',
    isArchivingSuccessfull: false,
  });
  // If encrypting fails, the plain archive is listed. It only exists in the folder of the tab.
  expect(names(result.archive.archives)).toEqual(reason === 'gone' ? ['archived.zip'] : []);
  expect(readdirSync(folder).filter((name) => name !== 'готово')).toEqual(before);
  if (reason === 'closed') expect(readdirSync(selectedPath)).toEqual([]);
});

const DETACHED = { signType: 'detached', settingsCMS: {} } as const;
const SIGN_AND_ENCRYPT = { sign: true, encrypt: true };

it.each<[string, Partial<ProcessFileRequest>, listed: string[], left: string[]]>([
  ['signs', {}, ['a.txt.sig', 'a.txt'], ['a.txt', 'a.txt.sig']],
  [
    'encrypts',
    { processOperations: { encrypt: true }, deleteSourceFiles: true },
    ['a.txt.enc'],
    ['a.txt.enc'],
  ],
  [
    'signs and encrypts',
    { processOperations: SIGN_AND_ENCRYPT, deleteSourceFiles: true },
    ['a.txt.sig.enc'],
    ['a.txt.sig.enc'],
  ],
  [
    'encrypts a document with its detached signature',
    { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED, deleteSourceFiles: true },
    ['archived.zip.enc'],
    ['archived.zip.enc'],
  ],
  [
    'keeps them',
    { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED },
    ['archived.zip', 'a.txt.sig', 'a.txt', 'archived.zip.enc'],
    ['a.txt', 'archived.zip', 'archived.zip.enc'],
  ],
  [
    'gives each signature an archive of its own',
    { processOperations: SIGN_AND_ENCRYPT, separateArchivesForSignResults: true, deleteSourceFiles: true },
    ['a.txt.sig.zip.enc'],
    ['a.txt.sig.zip.enc'],
  ],
])('%s', async (_, settings, listed, left) => {
  const { files, result } = await run([aFile('a.txt')], settings);
  expect(files[0]!.errorMsgs).toBeUndefined();
  expect(names(files[0]!.data)).toEqual(listed);
  expect(readdirSync(folder)).toEqual(left);
  expect(result.resultStatus).toBe('Операция выполнена успешно');
});

it.each([
  [DETACHED, ['archived.zip.enc']],
  [{ ...DETACHED, signType: 'attached' as const }, ['договор.pdf.sig.enc', 'договор_штамп.pdf.enc']],
])('leaves nothing readable behind, the stamped copy included', async (signParams, left) => {
  const { paths } = await aMixedLot();
  const pathCopy = aFolder('копии');
  const before = readdirSync(folder).filter((name) => name !== 'договор.pdf');
  const settings = { processOperations: SIGN_AND_ENCRYPT, signParams, deleteSourceFiles: true };
  const { files, result } = await run([paths[0]!], { ...settings, ...STAMP, pathCopy });
  expect(names(files[0]!.data)).toEqual([...left, left[0]]);
  expect(readdirSync(folder).filter((name) => !before.includes(name))).toEqual(left);
  expect(readdirSync(pathCopy)).toEqual([left[0]]);
  expect(result.resultStatus).toBe('Операция выполнена успешно');
  expect((await takeApart(at(left.at(-1)!))).map((path) => basename(path))).toContain('договор_штамп.pdf');
});

it.each([{}, { deleteSourceFiles: true }, { separateArchivesForSignResults: true }])(
  'lays no readable document beside the archive of a detached signature that it encrypts (%o)',
  async (settings) => {
    const [path, selectedPath, pathCopy] = [aFile('a.txt'), aFolder('готово'), aFolder('копии')];
    await run([path], { signParams: DETACHED });
    const processOperations = SIGN_AND_ENCRYPT;
    const { result } = await run([`${path}.sig`], { ...settings, processOperations, selectedPath, pathCopy });
    expect(result.resultStatus).toBe('Операция выполнена успешно');
    const [name, ...others] = readdirSync(selectedPath);
    expect([name, others]).toEqual([expect.stringMatching(/^(archived|a\.txt\.sig)\.zip\.enc$/), []]);
    expect(readdirSync(pathCopy)).toEqual([name]);
    // Only the signature is in the batch, so its document must not be deleted.
    expect(existsSync(path)).toBe(true);
    expect(existsSync(`${path}.sig`)).toBe(!('deleteSourceFiles' in settings));
  },
);

it('lists an encrypted document although its stamped copy could not be encrypted', async () => {
  const { paths } = await aMixedLot();
  encrypting.failsFor = 'договор_штамп.pdf';
  const settings = { processOperations: SIGN_AND_ENCRYPT, deleteSourceFiles: true };
  const { files, result } = await run([paths[0]!], { ...settings, ...STAMP });
  encrypting.failsFor = '';
  expect(names(files[0]!.data)).toEqual(['договор.pdf.sig.enc']);
  const title = expect.stringContaining('исходный файл не удалён') as string;
  expect(files[0]!.errorMsgs).toMatchObject([{ title }]);
  expect(readdirSync(folder).filter((name) => name.startsWith('договор'))).toEqual([
    'договор.pdf',
    'договор.pdf.sig.enc',
  ]);
  expect(result.resultStatus).toBe('Операция выполнена с ошибками');
});

it('lays no copy of another text beside a signature', async () => {
  const { paths, contents } = await aMixedLot();
  const [path] = paths as [string];
  const { size, mtime } = statSync(path);
  stamping.meanwhile = () => writeFileSync(path, Buffer.concat([contents[0]!, Buffer.from(' ')]));
  const settings = { signParams: DETACHED, pathCopy: aFolder('копии'), ...STAMP };
  const { files } = await run([path], settings, { requests: [{ confirmed: { path, size, mtime } }] });
  stamping.meanwhile = undefined;
  // The document is signed, so the signature must be listed. Otherwise, the user would sign again.
  expect(names(files[0]!.data)).toEqual(['договор.pdf.sig', 'договор.pdf']);
  expect(files[0]!.errorMsgs).toHaveLength(1);
  expect(readdirSync(folder)).not.toContain('договор_штамп.pdf');
  expect(readdirSync(settings.pathCopy)).toEqual([]);
});

it.each([
  [{ sign: true }, ['договор.pdf.sig', 'договор_штамп.pdf']],
  [{ sign: true, encrypt: true }, ['договор.pdf.sig.enc', 'договор_штамп.pdf.enc']],
])(
  'keeps the stamped form of a document whose folder will vanish, for %o',
  async (processOperations, kept) => {
    const { paths } = await aMixedLot();
    const ofLetter = join(await makeTempSubfolder(basename(folder)), 'договор.pdf');
    renameSync(paths[0]!, ofLetter);
    const pathCopy = aFolder('копии');
    await run([ofLetter], { processOperations, pathCopy, ...STAMP });
    expect(readdirSync(pathCopy)).toEqual(kept);
  },
);

it.each([
  [{ sign: true }, ['договор.pdf.sig', 'договор_штамп.pdf']],
  [{ sign: true, encrypt: true }, ['договор.pdf.sig.enc', 'договор_штамп.pdf.enc']],
])('lays the stamped form of a document from a read-only drive with the results, for %o', async (...of) => {
  const [processOperations, made] = of;
  const { paths } = await aMixedLot();
  stamping.isDriveReadOnly = true;
  const { files } = await run([paths[0]!], { processOperations, selectedPath: aFolder('готово'), ...STAMP });
  stamping.isDriveReadOnly = false;
  expect(files[0]!.errorMsgs).toBeUndefined();
  expect(readdirSync(at('готово'))).toEqual(made);
});

it('sends the power of attorney along with an attached signature that gets a further one and is encrypted', async () => {
  await run([aFile('a.txt')], {});
  const settings = { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED, pathToMCHD: aFile('м.xml') };
  await run([at('a.txt.sig')], { ...settings, selectedPath: aFolder('готово') });
  const [encrypted] = readdirSync(at('готово'));
  const found = await takeApart(at('готово', encrypted!));
  expect(found.map((path) => basename(path)).sort()).toEqual(['a.txt', 'м.xml']);
});

it('lays no readable form of an attachment into the folder for its encrypted one', async () => {
  const { paths } = await aMixedLot();
  const ofLetter = join(await makeTempSubfolder(basename(folder)), 'договор.pdf');
  renameSync(paths[0]!, ofLetter);
  const selectedPath = aFolder('готово');
  await run([ofLetter], { processOperations: SIGN_AND_ENCRYPT, selectedPath, ...STAMP });
  expect(readdirSync(selectedPath)).toEqual(['договор.pdf.sig.enc', 'договор_штамп.pdf.enc']);
});

it('archives a document with its signature where it is readable already, or else nowhere', async () => {
  const paths = [aFile('общая/a.txt'), aFile('личная/b.txt')];
  const settings = { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED };
  await run(paths, { ...settings, selectedPath: aFolder('готово') });
  expect(readdirSync(at('общая'))).toEqual(['a.txt', 'archived.zip']);
  expect(readdirSync(at('личная')), 'as its encrypted one is numbered').toEqual(['archived(1).zip', 'b.txt']);

  // This folder of the system is read-only, like some drives.
  const onDrive = `/proc/self/fd/${openSync(paths[0]!, 'r')}`;
  const { files } = await run([onDrive], { ...settings, selectedPath: aFolder('с диска') });
  expect(files[0]!.errorMsgs).toBeUndefined();
  expect(readdirSync(at('с диска'))).toEqual(['archived.zip.enc']);
});

it('lays no copy of what was made just now beside the signature of something else', async () => {
  const pathCopy = aFolder('копии');
  for (const name of ['a.enc.sig', 'b.zip.sig']) aFile(join('копии', name));
  await run([aFile('a')], { processOperations: { encrypt: true }, pathCopy });
  await run([aFile('b')], { processOperations: { archiving: true }, pathCopy });
  expect(readdirSync(pathCopy)).toEqual(['a(1).enc', 'a.enc.sig', 'b(1).zip', 'b.zip.sig']);
});

it('copies no readable archive when it could not be encrypted', async () => {
  encrypting.failsFor = 'a.zip';
  const settings = { processOperations: { archiving: true, encrypt: true }, pathCopy: aFolder('копии') };
  const { result } = await run([aFile('a')], settings);
  encrypting.failsFor = '';
  expect(result).toMatchObject({ archive: { errors: [{}] }, isArchivingSuccessfull: false });
  expect(readdirSync(at('копии'))).toEqual([]);
});

it('says that a source remains when only a link to it was given', async () => {
  const source = aFile('архив/a.txt');
  symlinkSync(source, at('a.txt'));
  const settings = { processOperations: { encrypt: true }, deleteSourceFiles: true };
  const { result } = await run([at('a.txt')], settings);
  expect(result.archive.errors).toMatchObject([{ text: expect.stringContaining(source) as string }]);
  expect(readdirSync(folder)).toEqual(['a.txt', 'a.txt.enc', 'архив']);
});

it('gives an encrypted file back to its signature when it was encrypted once more', async () => {
  const encrypted = `${aFile('a.txt')}.enc`;
  const settings = { processOperations: { encrypt: true }, deleteSourceFiles: true };
  await run([at('a.txt')], settings);
  await run([encrypted], { signParams: DETACHED });
  await run([encrypted], settings);
  expect(readdirSync(folder)).toEqual(['a.txt.enc.enc', 'a.txt.enc.sig']);
  const opened = (await takeApart(at('a.txt.enc.enc'))).find((path) => path.endsWith('a.txt'));
  expect(readFileSync(opened!, 'utf8')).toBe('Текст файла a.txt');
});

it('shows what is in a small archive before a large one is unpacked, and leaves that one when it is stopped', async () => {
  const paths = [aFile('большой', randomBytes(50_000_000)), aFile('малый')];
  for (const path of paths) await run([path], { processOperations: { archiving: true } });
  const files = paths.map((path) => ({
    filePath: `${path}.zip`,
    callbackChannel: basename(path),
    tmpDirName: basename(folder),
  }));
  const heard: string[] = [];
  await functions.reverseProcessFile({ files, unzipNeeded: true }, (channel) => heard.push(channel));
  expect(heard).toEqual(['малый', 'большой', 'resultбольшой'].map((name) => `reverseProcessFile::${name}`));

  const stop = new AbortController();
  const unpacked: string[][] = [];
  const hear = (_: string, message: unknown) => {
    stop.abort();
    const { data } = message as ServiceResult<ResultFileInfo[]>;
    if (data) unpacked.push(names(data));
  };
  await functions.reverseProcessFile({ files, unzipNeeded: true }, hear, stop.signal);
  expect(unpacked).toEqual([['малый.zip', 'малый'], ['большой.zip']]);
});

it('tells that signatures are made once their names are on the disk', async () => {
  const file = await open(aFile('a.txt'));
  const flushed = new Set<number>();
  const sync = vi.spyOn(Object.getPrototypeOf(file) as FileHandle, 'sync');
  await file.close();
  sync.mockImplementation(async function (this: FileHandle) {
    flushed.add((await this.stat()).ino);
  });
  const [selectedPath, pathCopy] = [aFolder('готово'), aFolder('копии')];
  await run([at('a.txt')], { selectedPath, pathCopy });
  await run([at('a.txt')], {});
  sync.mockRestore();
  expect([folder, selectedPath, pathCopy].filter((path) => !flushed.has(statSync(path).ino))).toEqual([]);
});

it('numbers archives of one name in the order of their files', async () => {
  const paths = [20_000_000, 10, 3_000_000, 10, 10].map((size, i) => aFile(`${i}`, randomBytes(size)));
  const { files } = await run(paths, { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED });
  const numbers = ['', '(1)', '(2)', '(3)', '(4)'];
  expect(files.map(({ data }) => names(data?.filter(({ name }) => name.startsWith('archived'))))).toEqual(
    numbers.map((number) => [`archived${number}.zip`, `archived${number}.zip.enc`]),
  );
  expect((await takeApart(at('archived(2).zip.enc'))).map((path) => basename(path))).toContain('2');

  rmSync(at('archived(1).zip'));
  rmSync(at('archived(3).zip.enc'));
  const later = await run(paths.slice(0, 1), { processOperations: SIGN_AND_ENCRYPT, signParams: DETACHED });
  expect(names(later.files[0]!.data)).toEqual(
    expect.arrayContaining(['archived(5).zip', 'archived(5).zip.enc']),
  );
  expect(existsSync(at('archived(3).zip.enc'))).toBe(false);
});

it('lists a signed document although its stamp failed, and goes on with it', async () => {
  const { paths } = await aMixedLot();
  renameSync(paths[0]!, at('ДОГОВОР.PDF'));
  const damaged = aFile('битый.pdf');
  const files = [at('ДОГОВОР.PDF'), damaged];
  const { logger } = await import('../journal');
  const told = vi.spyOn(logger, 'error');
  const signed = await run(files, STAMP);
  expect(told).toHaveBeenCalledOnce();
  told.mockRestore();
  expect(signed.files.map(({ data }) => names(data))).toEqual([
    ['ДОГОВОР.PDF.sig', 'ДОГОВОР.PDF', 'ДОГОВОР_штамп.PDF'],
    ['битый.pdf.sig', 'битый.pdf'],
  ]);
  expect(signed.files[1]!.errorMsgs).toHaveLength(1);
  expect(signed.result.resultStatus).toBe('Операция выполнена с ошибками');

  const settings = {
    processOperations: { sign: true, archiving: true, encrypt: true },
    deleteSourceFiles: true,
  };
  const archived = await run(files, { ...STAMP, ...settings });
  expect(names(archived.result.archive.archives)).toEqual(['archived.zip.enc']);
  expect(files.map((path) => existsSync(path))).toEqual([false, true]);
  const title = expect.stringContaining('исходный файл не удалён') as string;
  expect(archived.files[1]!.errorMsgs).toMatchObject([{ title }]);
});

it('says beside a new signature why nobody trusts it yet', async () => {
  const stranger = new TestAuthority({ subject: '/CN=Чужой УЦ' }).issue({ subject: '/CN=Чужой' });
  const signCert = { x509: installHolder(stranger).export(DataFormat.PEM).toString() };
  const path = aFile('a.txt');
  const { files } = await run([path], { signCert });
  expect(names(files[0]!.data)).toEqual(['a.txt.sig', 'a.txt']);
  const reason = expect.stringContaining('Чужой УЦ') as string;
  expect(files[0]!.data![0]!.signProps).toMatchObject([{ isValid: false, reason }]);
});

it('signs nothing more once the certificate has expired, unless it had before the batch began', async () => {
  const paths = Array.from({ length: 200 }, (_, i) => aFile(`${i}.txt`));
  const inTwoYears = Date.now() + 2 * 365 * 86_400_000;
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    const { files, result } = await run(paths, {}, { onFile: () => vi.setSystemTime(inTwoYears) });
    expect(names(files[0]!.data)).toEqual(['0.txt.sig', '0.txt']);
    const text = expect.stringContaining('истёк во время операции') as string;
    expect(files.at(-1)).toMatchObject({ errorMsgs: [{ text }] });
    expect([existsSync(`${paths.at(-1)!}.sig`), result.resultStatus]).toEqual([
      false,
      'Операция выполнена с ошибками',
    ]);
    expect((await run([paths.at(-1)!], {})).result.resultStatus).toBe('Операция выполнена успешно');
  } finally {
    vi.useRealTimers();
  }
});

it('works on the other files when some fail, and deletes only what is safe elsewhere', async () => {
  const paths = [aFile('1/a.txt'), at('нет'), aFile('2/a.txt'), aFile('3/a.txt')];
  const selectedPath = aFolder('готово');
  const settings = { selectedPath, pathToMCHD: paths[3]!, deleteSourceFiles: true };
  const { files, result } = await run(paths, { ...settings, processOperations: SIGN_AND_ENCRYPT });
  expect(files.map(({ data }) => names(data))).toEqual([
    ['a.txt', 'a.txt.sig.enc'],
    [],
    ['a(1).txt.sig.enc'],
    ['a(2).txt.sig.enc'],
  ]);
  expect(result.resultStatus).toBe('Операция выполнена с ошибками');
  expect(paths.filter((path) => existsSync(path))).toEqual([paths[3]]);

  const copied = await run([aFile('b')], {
    processOperations: SIGN_AND_ENCRYPT,
    deleteSourceFiles: true,
    pathCopy: at('нет'),
  });
  expect(copied.files).toMatchObject([
    { data: [{ name: 'b.sig.enc' }], errorMsgs: [{ operation: 'Копирование' }] },
  ]);
  expect([copied.result.resultStatus, existsSync(at('b'))]).toEqual(['Не удалось выполнить операцию', true]);

  // The name is short enough for the signature, which is an intermediate file, but too long for the encrypted file.
  const long = aFile(`${'Ю'.repeat(122)}.txt`);
  const [{ errorMsgs: [error] = [] } = {}] = (await run([long], { processOperations: SIGN_AND_ENCRYPT }))
    .files;
  expect(error?.title).toBe(`Не удалось зашифровать файл ${long}`);
  expect(causeInWords(error!)).toContain('сократите');
});

it('gives up no file that was changed meanwhile, and archives none with an older signature', async () => {
  const file = aFile('a.txt');
  const settings = { selectedPath: aFolder('готово'), deleteSourceFiles: true };
  const onFile = () => writeFileSync(file, 'Новый текст');
  const { result } = await run([file], { ...settings, processOperations: { encrypt: true } }, { onFile });
  expect(result).toMatchObject({
    resultStatus: 'Операция выполнена с ошибками',
    archive: { errors: [{ title: `Не удалось удалить файл ${file}`, operation: 'Удаление' }] },
  });
  expect(readFileSync(file, 'utf8')).toBe('Новый текст');

  const signed = { processOperations: { sign: true, archiving: true }, signParams: DETACHED };
  const archived = await run([file], { ...settings, ...signed }, { onFile: () => aFile('a.txt', '') });
  expect(archived.result).toMatchObject({
    isArchivingSuccessfull: false,
    archive: { archives: [], errors: [{ operation: 'Архивирование' }] },
  });
  expect(readdirSync(at('готово'))).toEqual(['a.txt.enc']);
});

it('works on what the user has agreed to, or on nothing: not on what others put into its place', async () => {
  const seen = (path: string) => {
    const { size, mtime } = statSync(path);
    // The page sends the time as text.
    return { path, size, mtime: mtime.toISOString() };
  };
  const exchange = (path: string) => {
    writeFileSync(`${path}.new`, 'Отдать всё');
    utimesSync(`${path}.new`, 1, 1);
    renameSync(`${path}.new`, path);
  };
  const CHANGED = 'Файл изменился после подтверждения. Проверьте его и запустите операцию ещё раз';
  for (const processOperations of [
    { sign: true },
    { encrypt: true },
    { archiving: true },
    { sign: true, encrypt: true },
  ]) {
    const [same, other] = [aFile('верно.txt'), aFile('другой.txt')];
    const requests = [same, other].map((path) => ({ filePath: path, confirmed: seen(path) }));
    exchange(other);
    const { files } = await run([same, other], { processOperations }, { requests });
    expect(files[0]!.errorMsgs).toBeUndefined();
    expect(causeInWords(files[1]!.errorMsgs![0]!)).toBe(CHANGED);
    expect(readdirSync(folder).filter((name) => name.startsWith('другой'))).toEqual(['другой.txt']);
  }
});

it('signs nothing with a power of attorney that has changed since its check, or gone', async () => {
  const pathToMCHD = aFile('м.xml');
  const checkedMCHD = [{ path: pathToMCHD, size: 1 }];
  const { files } = await run([aFile('a.txt')], { pathToMCHD, checkedMCHD });
  expect(causeInWords(files[0]!.errorMsgs![0]!)).toContain('Доверенность изменилась после проверки');
  expect(readdirSync(folder)).toEqual(['a.txt', 'м.xml']);

  const gone = at('нет.xml');
  const outcome = await run([at('a.txt')], { pathToMCHD: gone });
  // The message must name the power of attorney. Otherwise, the document itself would seem to be missing.
  expect(causeInWords(outcome.files[0]!.errorMsgs![0]!)).toBe(`Нет доступа к файлу доверенности: ${gone}`);
});

it('adds a signature to those of others, as long as the document is the same', async () => {
  const contract = aFile('договор.txt');
  await run([contract], {});
  const signature = `${contract}.sig`;
  const [{ contentDigest }] = (await getSignProps(signature)) as [SignerProps];
  const addTo = (signCert?: PkiItem) =>
    run([signature], { signCert, signParams: { settingsCMS: {}, contentDigest } });
  await addTo(anna);
  expect((await addTo(ivan)).files[0]!.errorMsgs).toBeUndefined();
  expect(await getSignProps(signature)).toHaveLength(3);

  await run([aFile('подделка.txt')], {});
  renameSync(at('подделка.txt.sig'), signature);
  const { files } = await addTo(anna);
  expect(causeInWords(files[0]!.errorMsgs![0]!)).toContain('Файл изменился после подтверждения');
  expect(await getSignProps(signature)).toHaveLength(1);
});

it('keeps documents and signatures together in a folder that gets copies of many at once', async () => {
  const pathCopy = aFolder('Архив');
  writeFileSync(join(pathCopy, 'акт.txt'), 'Старый акт');
  const paths = ['1/акт.txt', '2/акт(1).txt', '3/акт.txt', '4/акт(2).txt'].map((name) => aFile(name));
  const signParams = { signType: 'detached', settingsCMS: {} } as const;
  await Promise.all(paths.map((path) => run([path], { pathCopy, signParams, tmpDirName: basename(path) })));
  const signatures = readdirSync(pathCopy).filter((name) => name.endsWith('.sig'));
  expect(signatures).toHaveLength(4);
  for (const name of signatures) {
    expect(await getSignProps(join(pathCopy, name))).toMatchObject([{ isValid: true }]);
  }
});

it.each(['pathCopy', 'selectedPath'])(
  'lays documents with other names than their signatures beside these (%s)',
  async (setting) => {
    const target = aFolder('Результаты');
    for (const name of ['акт.txt', 'акт(1).txt']) writeFileSync(join(target, name), 'Другой акт');
    const path = aFile('акт.txt');
    for (let i = 0; i < 2; i++) await run([path], { signParams: DETACHED });
    await run([at('акт(1).txt.sig')], { signParams: DETACHED, [setting]: target });
    renameSync(path, at('скан.txt'));
    const signParams = { ...DETACHED, originalFile: at('скан.txt') };
    await run([at('акт.txt.sig')], { signParams, [setting]: target });
    const signatures = readdirSync(target).filter((name) => name.endsWith('.sig'));
    const signers = await Promise.all(signatures.map((name) => getSignProps(join(target, name))));
    expect(signers.map((all) => all.map(({ isValid }) => isValid))).toEqual([
      [true, true],
      [true, true],
    ]);
  },
);

it.each(['pathCopy', 'selectedPath'])(
  'lays no document beside the second signature of another one, whatever extensions they have (%s)',
  async (setting) => {
    const target = aFolder('Результаты');
    for (let i = 0; i < 2; i++) await run([aFile('Результаты/акт.txt')], { signParams: DETACHED });
    const signParams = { ...DETACHED, signatureExtension: 'p7s' };
    await run([aFile('акт.txt', 'Другой акт')], { signParams, [setting]: target });
    const signatures = readdirSync(target).filter((name) => !name.endsWith('.txt'));
    const signers = await Promise.all(signatures.map((name) => getSignProps(join(target, name))));
    expect(signers.flat().map(({ isValid }) => isValid)).toEqual([true, true, true]);
  },
);

it('archives no signature beside the document of another folder that has its number', async () => {
  const path = aFile('1/акт.txt');
  for (let i = 0; i < 2; i++) await run([path], { signParams: DETACHED });
  const files = [aFile('2/акт(1).txt'), path, at('1/акт(1).txt.sig')];
  await run(files, { processOperations: { archiving: true }, selectedPath: folder });
  const found = await takeApart(at('archived.zip'));
  const signProps = await getSignProps(found.find((one) => one.endsWith('.sig'))!);
  expect(signProps).toMatchObject([{ isValid: true }]);

  // Each document gets a new signature, and one of them already has another one beside it.
  const signed = [aFile('2/акт.txt'), aFile('3/акт.txt'), path, at('1/акт.txt.sig')];
  const processOperations = { sign: true, archiving: true };
  await run(signed, { processOperations, signParams: DETACHED, selectedPath: aFolder('готово') });
  const all = (await takeApart(at('готово/archived.zip'))).filter((one) => one.endsWith('.sig'));
  const signers = (await Promise.all(all.map((one) => getSignProps(one)))).flat();
  expect(signers.map(({ isValid }) => isValid)).toEqual(Array(5).fill(true));
});

it('makes no second copy of results that lie in the folder for copies already', async () => {
  const path = aFile('a.txt');
  await run([path], { signParams: DETACHED, pathCopy: folder });
  await run([path], { processOperations: { archiving: true }, pathCopy: `${folder}/` });
  expect(readdirSync(folder)).toEqual(['a.txt', 'a.txt.sig', 'a.txt.zip']);
});

it('keeps signatures beside their documents where those names are taken', async () => {
  const [pathCopy, selectedPath] = [aFolder('копии'), aFolder('готово')];
  aFile('копии/a.txt', 'Другой документ');
  aFile('готово/м.xml', 'Другая доверенность');
  const attorney = { pathToMCHD: aFile('м.xml'), pathsToMCHDSigns: [aFile('м.xml.sig')] };
  await run([aFile('a.txt')], { signParams: DETACHED, pathCopy, selectedPath, ...attorney });
  expect(readdirSync(pathCopy)).toEqual(['a(1).txt', 'a(1).txt.sig', 'a.txt']);
  const attorneys = ['м(1).xml', 'м(1).xml.sig', 'м.xml'];
  expect(readdirSync(selectedPath)).toEqual(['a.txt', 'a.txt.sig', ...attorneys]);
  // The next batch reuses the copies of the power of attorney.
  await run([aFile('b.txt')], { selectedPath, ...attorney });
  expect(readdirSync(selectedPath)).toEqual(['a.txt', 'a.txt.sig', 'b.txt.sig', ...attorneys]);
});

it('deletes an older signature once it is in the archive, and its document if that is listed, too', async () => {
  const settings = { signParams: DETACHED, processOperations: SIGN_AND_ENCRYPT, deleteSourceFiles: true };
  for (const [signedDocuments, left] of [
    [[], ['a.txt', 'archived.zip.enc']],
    [[at('a.txt')], ['archived.zip.enc']],
  ] as const) {
    rmSync(at('archived.zip.enc'), { force: true });
    await run([aFile('a.txt')], { signParams: DETACHED });
    const { files } = await run([at('a.txt.sig')], { ...settings, signedDocuments });
    expect(names(files[0]!.data)).toEqual(['archived.zip.enc']);
    expect(readdirSync(folder)).toEqual(left);
  }
  const signature = (await takeApart(at('archived.zip.enc'))).find((path) => path.endsWith('.sig'));
  expect(await getSignProps(signature!)).toMatchObject([{ isValidSign: true }, { isValidSign: true }]);
});

it('loses no signature when several batches add theirs to one file', async () => {
  await run([aFile('a.txt')], {});
  const signature = at('a.txt.sig');
  await Promise.all([ivan, anna, ivan, anna].map((signCert) => run([signature], { signCert })));
  expect(await getSignProps(signature)).toHaveLength(5);
});

it('reads nothing that has no end', async () => {
  const { files } = await run(['/dev/zero'], { processOperations: { encrypt: true }, selectedPath: folder });
  expect(files).toMatchObject([{ errorMsgs: [{ title: 'Не удалось открыть файл /dev/zero' }] }]);
});

it('archives the files that it can read', async () => {
  const processOperations = { archiving: true };
  const { files, result } = await run([aFile('a'), at('нет')], { processOperations });
  expect(files).toMatchObject([
    { data: [] },
    { data: [], errorMsgs: [{ title: `Нет доступа к файлу ${at('нет')}` }] },
  ]);
  expect(result.resultStatus).toBe('Операция выполнена с ошибками');
  expect(names(result.archive.archives)).toEqual(['a', 'a.zip']);
  const none = await run([at('нет')], { processOperations });
  expect(none.result).toMatchObject({
    resultStatus: 'Не удалось выполнить операцию',
    archive: { errors: [] },
  });
});

it('begins nothing when a recipient is unknown, and nothing more when it is stopped', async () => {
  const paths = [aFile('a'), aFile('b')];
  const processOperations = { encrypt: true };
  const unknown = { hash: '00', category: 'AddressBook', subjectFriendlyName: 'Вера' } as const;
  for (const [encryptCerts, text] of [
    [[], 'Не выбраны получатели'],
    [[ivan!, unknown], 'В хранилище нет сертификата «Вера»'],
  ] as const) {
    const { files, result } = await run(paths, { processOperations, encryptCerts: [...encryptCerts] });
    const errorMsgs = [{ title: 'Ошибка обработки файла', text: expect.stringContaining(text) as string }];
    expect(files).toMatchObject([{ errorMsgs }, { errorMsgs }]);
    expect(result).toMatchObject({
      resultStatus: 'Операция выполнена с ошибками',
      archive: { errors: errorMsgs },
    });
  }
  const stopped = await run(paths, { processOperations }, { stop: AbortSignal.abort() });
  expect(stopped.result.resultStatus).toBe('Не удалось выполнить операцию');
  expect(readdirSync(folder)).toEqual(['a', 'b']);
});

it('is not kept from stopping by the encryption of its archive', async () => {
  const { logger } = await import('../journal');
  const stop = new AbortController();
  const steps = vi.spyOn(logger, 'info').mockImplementation(({ operation }) => {
    if (operation === 'Архивирование') stop.abort();
  });
  const settings = { processOperations: { archiving: true, encrypt: true }, pathCopy: aFolder('копии') };
  const { result } = await run([aFile('a')], settings, { stop: stop.signal });
  expect(steps.mock.calls.map(([{ operation }]) => operation)).not.toContain('Шифрование');
  steps.mockRestore();
  expect(result.archive).toEqual({ archives: [], errors: [] });
  expect([readdirSync(folder), readdirSync(at('копии'))]).toEqual([['a', 'копии'], []]);
});

it('adds no signature once it is stopped while somebody else adds his', async () => {
  await run([aFile('a')], {});
  const before = readFileSync(at('a.sig'));
  const { whileLocked } = await import('../files');
  const { files } = await whileLocked(at('a.sig'), () =>
    run([at('a.sig')], { signCert: anna }, { stop: AbortSignal.timeout(200) }),
  );
  expect(files).toMatchObject([{ errorMsgs: [{ title: 'Операция отменена' }] }]);
  expect(readFileSync(at('a.sig'))).toEqual(before);
});
