/*
 * Tests signing and encryption on real files, with installed test certificates and openssl as a
 * second opinion. Each test works in a new folder, while the certificates and the opened
 * operations are shared. Three modules are wrapped in spies that behave normally until a test
 * queues a one-time replacement. Such replacements change files at an exact moment, as another
 * program might.
 */
import {
  appendFileSync,
  fstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { pki } from '../../../platform/crypto';
import { openssl, testWorld, type TestWorld } from '../../../platform/crypto/test/openssl';
import { installHolder } from '../../../platform/crypto/test/providerFolder';
import type { SignParams } from '../../types/processing';
import { copyFilePromise, copyWithSignatures } from '../files';
import { archiveFiles } from './archiveFiles';
import * as signProps from './getSignProps';
import * as signatures from './isSignature';
import * as cryptoAPI from './OstrelCryptoAPI';
import type { SignFileOptions } from './signFile';
import { aSignOrder, openOperations } from './signing.fixture';

// With `spy: true` the real functions still run, and only calls with a queued replacement differ.
// A replacement that is not used up would affect a later test.
vi.mock('./getSignProps', { spy: true });
vi.mock('./OstrelCryptoAPI', { spy: true });
vi.mock('./isSignature', { spy: true });

let world: TestWorld;
let operations: Awaited<ReturnType<typeof openOperations>>;
let ivan: pki.Certificate;
let anna: pki.Certificate;
let folder: string;

beforeAll(async () => {
  world = testWorld();
  operations = await openOperations();
  ivan = installHolder(world.ivan);
  anna = installHolder(world.anna512);
});
// Expected names contain counters such as "(1)", so files left by another test would change them.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'signing.'));
});

/**
 * An existing file of that name is overwritten. Several tests rely on this to replace a document
 * after it was signed.
 */
const aFile = (name: string, content: string | Uint8Array = `Текст файла ${name}`) => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};

/**
 * Signs as Ivan with an attached signature unless told otherwise. `params` changes the signature
 * settings, `order` everything around them.
 */
const sign = (filePath: string, params: Partial<SignParams> = {}, order: Partial<SignFileOptions> = {}) =>
  operations.signFile(
    aSignOrder({
      certPkiObject: ivan,
      filePath,
      signParams: { signType: 'attached', settingsCMS: {}, ...params },
      ...order,
    }),
  );

const names = (files: readonly { readonly path: string }[]) => files.map(({ path }) => basename(path));

describe('a detached signature', () => {
  const detached = { signType: 'detached' } as const;

  it('stays paired with its document, whatever lies in the folder already', async () => {
    const document = aFile('отчёт.pdf');
    const selectedPath = join(folder, 'готово');
    mkdirSync(selectedPath);
    // The plain name is taken by a document and "(1)" by a signature. The first number free for
    // both files is 2, and they must share it to be recognised as a pair.
    writeFileSync(join(selectedPath, 'отчёт.pdf'), 'Прошлогодний');
    writeFileSync(join(selectedPath, 'отчёт(1).pdf.sig'), 'без документа');
    const { files } = await sign(document, detached, { selectedPath });
    expect(names(files)).toEqual(['отчёт(2).pdf.sig', 'отчёт(2).pdf']);
    expect(files[1]).toMatchObject({ isOriginalFile: true });
    expect(files[0]!.signProps).toMatchObject([{ isValid: true, originalFile: files[1]!.path }]);
    // The detached signature does not contain the document, so `-content` supplies it. `-binary`
    // keeps openssl from converting line endings, which would change the digest.
    const verify = ['cms', '-verify', '-binary', '-inform', 'DER', '-CAfile', world.chainFile];
    openssl([...verify, '-in', files[0]!.path, '-content', files[1]!.path]);
    // No document is passed here, so it has to be found by the name of the signature.
    expect(await operations.getSignProps(files[0]!.path)).toMatchObject([
      { isValid: true, isDetached: true, originalFile: files[1]!.path },
    ]);
    // If the signature is saved beside the document, no copy is needed.
    const beside = await sign(document, detached, { selectedPath: folder });
    expect(names(beside.files)).toEqual(['отчёт.pdf.sig', 'отчёт.pdf']);
  });

  it('gets a further signer only together with its document', async () => {
    const document = aFile('скан.pdf');
    const signature = (await sign(document, detached)).files[0]!.path;
    // The default order asks for an attached signature, yet the file remains a detached one that
    // refers to its document.
    const { files } = await sign(signature, {}, { certPkiObject: anna });
    expect(files).toMatchObject([
      { path: signature, signProps: [{ isValid: true }, { isValid: true, originalFile: document }] },
      { path: document, isOriginalFile: true },
    ]);
    // The copy already has two signers, but there is no file "один" beside it.
    const alone = aFile('один.sig', readFileSync(signature));
    await expect(sign(alone)).rejects.toMatchObject({
      title: 'Не удалось найти исходный файл для подписи один.sig',
      text: 'signFile: No sign content',
    });
    const given = await sign(alone, { originalFile: document });
    // Two signers came with the copy, and this order adds the third.
    expect(given.files[0]!.signProps).toHaveLength(3);
    // The existing signatures were made for another version of the document.
    aFile('скан.pdf', 'Новая редакция договора');
    const text = 'signFile: Документ изменён после подписания или заменён другим';
    await expect(sign(signature)).rejects.toMatchObject({ text });
    // The refused order has not touched the file: Ivan and Anna are still its only signers.
    expect(await operations.getSignProps(signature)).toHaveLength(2);

    // This also applies to signatures without a certificate, whatever their digest algorithm.
    for (const { certificateFile, keyFile } of [world.revoked, world.rsa]) {
      // `-nocerts` leaves the signer's certificate out of the signature, so the check of the
      // document has to work without it.
      const nameless = join(folder, 'скан.pdf.p7s');
      const signNameless = () =>
        openssl([
          ...['cms', '-sign', '-binary', '-outform', 'DER', '-in', document, '-out', nameless],
          ...['-signer', certificateFile, '-inkey', keyFile, '-nocerts'],
        ]);
      signNameless();
      // The document is unchanged at this point, so Ivan is added to the nameless signer.
      expect((await sign(nameless)).files[0]!.signProps).toHaveLength(2);
      // Signing again replaces the file that now has two signers with one that has only the
      // nameless signer.
      signNameless();
      // The text contains the name of the key file so that it differs in each round. A constant
      // text would already be the signed one in the second round, and nothing would be refused.
      aFile('скан.pdf', `Чужая редакция вместо той, что подписал ${keyFile}`);
      await expect(sign(nameless)).rejects.toMatchObject({ text });
    }
  });
});

it('has results on the disk before they get their names, so that a power cut leaves no empty ones', async () => {
  const filePath = aFile('договор.txt');
  // The class of file handles is not exported, so a handle is opened only to reach its prototype.
  const file = await open(filePath);
  const flushed = new Set<number>();
  const sync = vi.spyOn(Object.getPrototypeOf(file) as FileHandle, 'sync');
  await file.close();
  // Records the inode instead of the path, because a file keeps its inode when it is renamed. A
  // result flushed under a temporary name can thus be recognised under its final one.
  sync.mockImplementation(function (this: FileHandle) {
    flushed.add(fstatSync(this.fd).ino);
    return Promise.resolve();
  });
  const order = {
    filePath,
    selectedPath: '',
    encryptParams: {},
    deleteSourceFiles: false,
    signOperation: false,
  };
  const [signed, encrypted] = await Promise.all([
    sign(filePath),
    operations.encryptFile({ ...order, certPkiObjects: [ivan] }),
  ]);
  // Covers each way of writing a result that this test knows: signing, encrypting, both forms of
  // archiving, and both forms of copying.
  const paths = [
    signed.files[0]!.path,
    encrypted.files[0]!.path,
    await archiveFiles([filePath], folder),
    await archiveFiles([filePath], folder, { into: join(folder, 'part') }),
    await copyFilePromise(filePath, folder),
    ...(await copyWithSignatures([filePath], folder, (path) => path)),
  ];
  // The prototype is shared by all file handles of the process, so the spy must not outlive this
  // test.
  sync.mockRestore();
  // Lists the paths that were never flushed, so a failure shows which operation is at fault.
  expect(paths.filter((path) => !flushed.has(statSync(path).ino))).toEqual([]);
});

it('names the results, and leaves out sources that may go', async () => {
  const { encryptFile } = operations;
  const document = aFile('a.b.txt');
  expect(names((await sign(document)).files)).toEqual(['a.b.txt.sig', 'a.b.txt']);
  // The source is only left out of the list. It is not deleted here, and the following orders sign
  // it again.
  const again = await sign(document, { signatureExtension: 'p7s' }, { deleteSourceFiles: true });
  expect(names(again.files)).toEqual(['a.b.txt.p7s']);
  const onTheWay = { willBeEncryptAfterSign: true, tmpDirPath: mkdtempSync(join(folder, 'tmp')) };
  // An extension that contains a path is not used, and "sig" takes its place. The result is not
  // final because encryption is to follow.
  const hostile = await sign(document, { signatureExtension: '../x' }, onTheWay);
  expect(hostile.files[0]).toMatchObject({ path: join(onTheWay.tmpDirPath, 'a.b.txt.sig'), isFinal: false });
  // A detached signature is worthless without its document, so the document stays in the list
  // despite `deleteSourceFiles`. The number 1 is needed because the first order has already
  // created a.b.txt.sig.
  const kept = await sign(document, { signType: 'detached' }, { deleteSourceFiles: true });
  expect(names(kept.files)).toEqual(['a(1).b.txt.sig', 'a.b.txt']);

  const order = { certPkiObjects: [ivan], filePath: document, selectedPath: '', encryptParams: {} };
  const encrypt = (more: { deleteSourceFiles: boolean; signOperation: boolean }) =>
    encryptFile({ ...order, ...more });
  const listed = await encrypt({ deleteSourceFiles: false, signOperation: false });
  expect(names(listed.files)).toEqual(['a.b.txt.enc', 'a.b.txt']);
  // The first encrypted file still exists, so this one gets the number 1.
  const gone = await encrypt({ deleteSourceFiles: true, signOperation: false });
  expect(names(gone.files)).toEqual(['a(1).b.txt.enc']);

  // An encrypted file that is encrypted again for other recipients must remain for those who can open it.
  const encrypted = listed.files[0]!.path;
  const bytes = readFileSync(encrypted);
  const anew = { ...order, filePath: encrypted, signOperation: false };
  // The plain name and number 1 are taken by the two files above.
  expect(names((await encryptFile({ ...anew, deleteSourceFiles: false })).files)).toEqual(['a(2).b.txt.enc']);
  expect(readFileSync(encrypted)).toEqual(bytes);
  // Only an order that gives up the source may replace it, and then the result keeps its name.
  expect(names((await encryptFile({ ...anew, deleteSourceFiles: true })).files)).toEqual(['a.b.txt.enc']);
  expect(readFileSync(encrypted)).not.toEqual(bytes);

  // These files look like signatures of other documents, so the matching names are not free.
  for (const name of ['a(3).b.txt.enc.sig', 'a.b.txt.zip.p7s']) aFile(name);
  // Number 3 is skipped although no a(3).b.txt.enc exists: the new file would seem to belong to
  // the signature a(3).b.txt.enc.sig. The archive below avoids a.b.txt.zip for the same reason.
  expect(names((await encryptFile({ ...anew, deleteSourceFiles: false })).files)).toEqual(['a(4).b.txt.enc']);
  expect(basename(await archiveFiles([document], folder))).toBe('a(1).b.txt.zip');
});

it('takes a ".bin" file for what it holds', async () => {
  const data = aFile('data.bin');
  const { files } = await sign(data);
  expect(names(files)).toEqual(['data.bin.sig', 'data.bin']);
  // The same extension, but the content is a signature. It therefore gets a second signer in
  // place, and no new file appears.
  const renamed = aFile('signed.bin', readFileSync(files[0]!.path));
  expect((await sign(renamed)).files).toMatchObject([{ path: renamed, signProps: [{}, {}] }]);
});

describe('a failure', () => {
  /** Returns a folder with such a long path that short file names fit, but not the longer names of partial files. */
  const crampedFolder = () => {
    let path = folder;
    // The path ends up 4080 to 4082 characters long, just under the Linux limit of 4096 bytes.
    // From 3900, for example, a part of 181 and a separator lead to 4082. Parts of at most 200
    // stay within the limit for a single name.
    while (path.length < 4080) path = join(path, 'x'.repeat(Math.min(200, 4081 - path.length)));
    mkdirSync(path, { recursive: true });
    return path;
  };

  it('leaves the old signature whole, and nothing half-written', async () => {
    const old = readFileSync((await sign(aFile('a'))).files[0]!.path);
    const inPlace = aFile('b.sig', old);
    // This certificate is only imported and not installed, so there is no private key to sign
    // with.
    const withoutKey = pki.Certificate.import(world.rsa.certificate);
    await expect(sign(inPlace, {}, { certPkiObject: withoutKey })).rejects.toMatchObject({
      title: 'Не удалось подписать файл b.sig',
    });
    expect(readdirSync(folder).sort()).toEqual(['a', 'a.sig', 'b.sig']);
    expect(readFileSync(inPlace).equals(old)).toBe(true);

    const cramped = crampedFolder();
    // "a.sig" would get another signer in place, and "b" a new signature file, so both ways of
    // saving are tried.
    const files = { 'a.sig': old, b: Buffer.from('документ') };
    for (const [name, content] of Object.entries(files)) {
      writeFileSync(join(cramped, name), content);
      await expect(sign(join(cramped, name))).rejects.toMatchObject({
        title: `Не удалось сохранить файл ${name}`,
      });
    }
    expect(readdirSync(cramped).sort()).toEqual(Object.keys(files));
    expect(readFileSync(join(cramped, 'a.sig')).equals(old)).toBe(true);
  });

  it('is told when a document is written to while it is being signed', async () => {
    const { getSignProps } = await vi.importActual<typeof signProps>('./getSignProps');
    // Runs after the signature is made and before it is checked, so the check meets a longer
    // document than the one signed.
    const writeFirst: typeof getSignProps = (signature, source, document) => {
      appendFileSync(document!, 'и ещё');
      return getSignProps(signature, source, document);
    };
    // One replacement for each of the two orders below. They call the actual function, because the
    // spy would use up the next replacement.
    vi.mocked(signProps.getSignProps).mockImplementationOnce(writeFirst).mockImplementationOnce(writeFirst);
    const told = {
      title: 'Новая подпись не прошла проверку: d.txt',
      text: 'Документ изменён после подписания или заменён другим',
    };
    const detached = { signType: 'detached' } as const;
    // The signature is already saved in its final place, so the result is returned with a remark
    // instead of an error.
    expect(await sign(aFile('d.txt'), detached)).toMatchObject({
      files: [{ signProps: [{ isValidSign: false }] }, {}],
      remark: told,
    });
    const tmpDirPath = mkdtempSync(join(folder, 'x'));
    // With a temporary folder, the same finding makes the order fail.
    await expect(sign(aFile('d.txt'), detached, { tmpDirPath })).rejects.toMatchObject(told);

    // A colleague may have deleted the document. This must not be a failure, or else the user would sign again.
    vi.mocked(signProps.getSignProps).mockImplementationOnce((signature, source, document) => {
      rmSync(document!);
      return getSignProps(signature, source, document);
    });
    const { files, remark } = await sign(aFile('e.txt'), detached);
    // The deleted document is missing from the list, while the signature is kept and the remark
    // tells about the failed check.
    expect([names(files), remark?.title]).toEqual([['e.txt.sig'], 'Новая подпись не прошла проверку: e.txt']);
  });

  it('loses nothing that other programs write meanwhile, and adds no signer of another text', async () => {
    const originalFile = aFile('e.txt');
    const signature = (await sign(originalFile, { signType: 'detached' })).files[0]!.path;
    const copy = aFile('f.sig', readFileSync(signature));
    // Produces a valid version of the signature with Anna as second signer. Its bytes later play
    // the part of what another program has saved.
    await sign(copy, { originalFile }, { certPkiObject: anna });
    const bytes = readFileSync(copy);
    const actual = await vi.importActual<typeof cryptoAPI>('./OstrelCryptoAPI');
    // The file changes after the new signature is computed but before it is saved. Saving would
    // silently remove Anna's signature.
    vi.mocked(cryptoAPI.signAsyncPromise).mockImplementationOnce(async (...order) => {
      await actual.signAsyncPromise(...order);
      writeFileSync(signature, bytes);
    });
    await expect(sign(signature)).rejects.toMatchObject({ title: 'Не удалось подписать файл e.txt.sig' });
    expect(readFileSync(signature).equals(bytes)).toBe(true);

    // The first signer has not signed this text.
    vi.mocked(cryptoAPI.signAsyncPromise).mockImplementationOnce((...order) => {
      aFile('e.txt', 'Другой договор');
      return actual.signAsyncPromise(...order);
    });
    await expect(sign(signature)).rejects.toMatchObject({ title: 'Не удалось подписать файл e.txt.sig' });
    expect(readFileSync(signature).equals(bytes)).toBe(true);

    // While the program waits for the lock, a document replaces the signature file.
    vi.mocked(signatures.isSignature).mockResolvedValueOnce(true);
    const document = aFile('h.bin', 'Договор');
    await sign(document, { signType: 'detached' });
    // Had the outdated answer been believed, the signature would have been written over the
    // document.
    expect(readFileSync(document, 'utf8')).toBe('Договор');

    const encrypted = aFile('g.enc');
    // With `deleteSourceFiles`, the result would replace g.enc under its own name. The text
    // written in the meantime exists nowhere else, so the order must fail.
    vi.mocked(cryptoAPI.encryptAsyncPromise).mockImplementationOnce(async (...order) => {
      writeFileSync(encrypted, 'Новая редакция договора');
      await actual.encryptAsyncPromise(...order);
    });
    const order = { certPkiObjects: [ivan], selectedPath: '', encryptParams: {}, signOperation: false };
    const replaced = operations.encryptFile({ ...order, filePath: encrypted, deleteSourceFiles: true });
    await expect(replaced).rejects.toMatchObject({ title: `Не удалось зашифровать файл ${encrypted}` });
    expect(readFileSync(encrypted, 'utf8')).toBe('Новая редакция договора');
  });

  it('of encryption or its removal leaves only what was there', async () => {
    const { encryptFile, decryptFile, unsignFile } = operations;
    const filePath = aFile('c.txt');
    const order = {
      filePath,
      selectedPath: '',
      encryptParams: {},
      deleteSourceFiles: true,
      signOperation: false,
    };
    await expect(encryptFile({ ...order, certPkiObjects: [] })).rejects.toMatchObject({
      title: 'Не удалось зашифровать файл c.txt',
      text: 'encryptAsync: Не выбраны получатели',
    });
    // Without installation there is no key for this certificate: files can be encrypted for it,
    // but not decrypted here. The message then names the certificate that would be needed.
    const stranger = pki.Certificate.import(world.expired.certificate);
    const { files } = await encryptFile({ ...order, certPkiObjects: [stranger] });
    const target = join(folder, 'd.txt');
    await expect(decryptFile(files[0]!.path, target)).rejects.toMatchObject({
      text: expect.stringMatching(
        /^decryptAsync: Файл зашифрован не для ваших сертификатов, .* № \w+ \(Выпускающий УЦ\)/,
      ) as string,
    });
    await expect(unsignFile(filePath, target)).rejects.toMatchObject({
      title: 'Не удалось открыть файл c.txt',
    });
    const detached = (await sign(filePath, { signType: 'detached' })).files[0]!.path;
    // A detached signature has no content to extract. This is reported by a return value and not
    // by an error, so callers must compare the result before they use it as a path.
    expect(await unsignFile(detached, target)).toBe('isDetached');
    // The source c.txt has survived `deleteSourceFiles`, and none of the failed attempts has
    // created d.txt.
    expect(readdirSync(folder).sort()).toEqual(['c.txt', 'c.txt.enc', 'c.txt.sig']);
  });
});
