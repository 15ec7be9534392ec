/*
 * Runs the file handlers on temporary folders, with a shell whose dialogs answer at once. The
 * tests check that saving counts as busy work, that copies get free names, and that a detached
 * signature still fits its document after both were stored. For this, some tests sign files with a
 * test certificate and pass the stored signature to `getSignProps`, which reports it as invalid if
 * its name leads to the wrong document. The last suite puts one scenario through four ways of
 * storing files.
 */
import { createWriteStream, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { describe, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { testWorld } from '../../platform/crypto/test/openssl';
import { installHolder } from '../../platform/crypto/test/providerFolder';
import { openDataFolder } from '../../src/backend/dataFolder';
import { aSignOrder, openOperations } from '../../src/backend/crypto/signing.fixture';
import { unzip } from '../../src/backend/crypto/unzip';
import { writeAttachmentFiles } from '../../src/backend/mail/letters/writeAttachmentFiles';
import { moveOrDeleteMailedFile } from '../../src/backend/mail/mailings/moveOrDeleteMailedFile';
import type { MailingSettings } from '../../src/types/mailRules';
import { DEFAULT_DOCUMENTS_DIR } from '../../src/constants/paths';
import type { Application } from '../Application';
import { BusyStack } from '../quit/BusyStack';
import { fileHandlers } from './files';

it('has the user asked before quitting cuts off the saving of files', async () => {
  await openDataFolder();
  const [from, to] = ['from-', 'to-'].map((name) => mkdtempSync(join(tmpdir(), name)));
  const paths = ['1.pdf', '2.pdf'].map((name) => join(from!, name));
  // Each file contains its own path, so no two have the same content.
  for (const path of paths) writeFileSync(path, path);
  const isBusy = new BusyStack();
  const shell = {
    chooseFolder: () => Promise.resolve(to),
    chooseSavePath: () => Promise.resolve(join(to!, '3.pdf')),
  };
  const handlers = fileHandlers({ shell, isBusy } as unknown as Application);
  const begun = vi.spyOn(isBusy, 'push');
  await handlers.saveUploadFile({ UploadedFile: paths.map((path) => ({ path })) });
  await handlers.saveAs({ filePath: paths[0]!, extensions: ['pdf'] });
  await handlers.copyFiles(paths.map((path) => ({ path })));
  expect([readdirSync(to!), readdirSync(DEFAULT_DOCUMENTS_DIR)]).toEqual([
    ['1.pdf', '2.pdf', '3.pdf'],
    ['1.pdf', '2.pdf'],
  ]);
  // Each of the three ways of saving must announce itself once, and nothing may be left on the
  // stack when they are done.
  expect([begun.mock.calls.length, isBusy.isEmpty]).toEqual([3, true]);
  // "1.pdf" is already in the folder from the call before, so the copy gets the next name, and the
  // reply tells which.
  const again = await handlers.copyFiles([{ path: paths[0]! }]);
  expect(again).toEqual({ errorMsgs: [], onlyName: '1(1).pdf' });
});

it('lays no signature beside a document that was saved while its own large one was copied', async () => {
  const { signFile, getSignProps } = await openOperations();
  const certPkiObject = installHolder(testWorld().ivan);
  const [from, other, to] = ['from-', 'other-', 'to-'].map((name) => mkdtempSync(join(tmpdir(), name)));
  const [large, small] = [join(from!, 'акт.txt'), join(other!, 'акт.txt')];
  // 30 MB take much longer to copy than a few bytes, so the small file of the same name can be
  // finished while the large one is still being copied. A name chosen for the large one before
  // copying would be taken by then.
  writeFileSync(large, Buffer.alloc(30_000_000, 1));
  writeFileSync(small, 'Другой акт');
  const signParams = { signType: 'detached', settingsCMS: {} } as const;
  await signFile(aSignOrder({ certPkiObject, filePath: large, signParams }));
  const shell = { chooseFolder: () => Promise.resolve(to) };
  const { saveUploadFile } = fileHandlers({ shell, isBusy: new BusyStack() } as unknown as Application);
  const save = (...paths: string[]) => saveUploadFile({ UploadedFile: paths.map((path) => ({ path })) });
  // Both saves go to the same folder at the same time. Only the large document brings its
  // signature.
  await Promise.all([save(large, `${large}.sig`), save(small)]);
  // The signature is looked up by its extension, because its name depends on which of the two
  // documents was named first.
  const signature = readdirSync(to!).find((name) => name.endsWith('.sig'))!;
  expect(await getSignProps(join(to!, signature))).toMatchObject([{ isValid: true }]);
});

it('lays a document beside its signature also where many others have had their name', async () => {
  const [from, to] = ['from-', 'to-'].map((name) => mkdtempSync(join(tmpdir(), name))) as [string, string];
  const app = { shell: { chooseFolder: () => Promise.resolve(to) }, isBusy: new BusyStack() };
  const { saveUploadFile } = fileHandlers(app as unknown as Application);
  const [document, signature] = [join(from, 'акт.txt'), join(from, 'акт.txt.sig')];
  for (const path of [document, signature]) writeFileSync(path, 'x');
  // Twelve saves leave "акт.txt" and the copies "акт(1).txt" to "акт(11).txt". Deleting the first
  // one then frees the plain name while the numbered ones stay taken.
  for (let count = 0; count < 12; count++) await saveUploadFile({ UploadedFile: [{ path: document }] });
  rmSync(join(to, 'акт.txt'));
  // The signature comes first in the list, so the pair must be matched whatever the order of the
  // files.
  await saveUploadFile({ UploadedFile: [{ path: signature }, { path: document }] });
  expect(readdirSync(to)).toEqual(expect.arrayContaining(['акт.txt', 'акт.txt.sig']));
});

describe('every detached signature stays with its document when files of the same names', () => {
  // Each entry takes the same files and puts them into `to` in its own way, so the test below can
  // treat them alike.
  const ROADS: Readonly<Record<string, (paths: readonly string[], to: string) => Promise<unknown>>> = {
    'are saved': async (paths, to) => {
      const app = { shell: { chooseFolder: () => Promise.resolve(to) }, isBusy: new BusyStack() };
      const UploadedFile = paths.map((path) => ({ path }));
      await fileHandlers(app as unknown as Application).saveUploadFile({ UploadedFile });
    },
    'come out of a letter': (paths, to) =>
      writeAttachmentFiles(
        to,
        paths.map((file) => ({ filename: basename(file), body: { file } })),
      ),
    'are moved by a mailing': async (paths, to) => {
      const mailing = { foldersPaths: [] } as unknown as MailingSettings;
      // The files are moved one after another, so the document is already in place when its
      // signature arrives.
      for (const path of paths)
        await moveOrDeleteMailedFile(path, { action: 'move', folder: to }, mailing, []);
    },
    'are unpacked': async (paths, to) => {
      const zip = new ZipFile();
      // Documents and signatures lie in separate folders of the archive, so the pair must be
      // recognised across folders. The test looks for the signatures directly in `to`.
      for (const path of paths)
        zip.addFile(path, `${path.endsWith('.sig') ? 'Подписи' : 'Документы'}/${basename(path)}`);
      zip.end();
      const archive = join(mkdtempSync(join(tmpdir(), 'zip-')), 'а.zip');
      await pipeline(zip.outputStream, createWriteStream(archive));
      await unzip(archive, to);
    },
  };

  it.each(Object.entries(ROADS))('%s', async (_, take) => {
    const { signFile, getSignProps } = await openOperations();
    const certPkiObject = installHolder(testWorld().ivan);
    const [from, to] = ['from-', 'to-'].map((name) => mkdtempSync(join(tmpdir(), name))) as [string, string];
    const write = (folder: string, name: string) => {
      // The folder is part of the content, so files of the same name in `from` and `to` differ,
      // and a signature fits only the one it was made for.
      writeFileSync(join(folder, name), folder + name);
      return join(folder, name);
    };
    const sign = (filePath: string) =>
      signFile(
        aSignOrder({ certPkiObject, filePath, signParams: { signType: 'detached', settingsCMS: {} } }),
      );
    // The second signature is called "акт(1).txt.sig", so it would match another document called "акт(1).txt".
    const signed = write(to, 'акт.txt');
    for (let i = 0; i < 2; i++) await sign(signed);
    // Occupies the name of the incoming "план.txt", so that document and its signature have to be
    // renamed together.
    write(to, 'план.txt');
    const paths = [write(from, 'акт.txt'), write(from, 'план.txt')];
    await sign(paths[1]!);
    await take([...paths, `${paths[1]}.sig`], to);
    // With the originals gone, a signature can only be checked against the files in `to`.
    rmSync(from, { recursive: true });
    const signatures = readdirSync(to).filter((name) => name.endsWith('.sig'));
    const found = await Promise.all(signatures.map((name) => getSignProps(join(to, name))));
    // Two signatures belong to the "акт.txt" that was there before and one to the incoming
    // "план.txt". All three must still be valid.
    expect(found.flat().map(({ isValid }) => isValid)).toEqual([true, true, true]);
  });
});
