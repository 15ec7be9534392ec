/*
 * Tests the signature handlers with real signatures, made by a test certificate, on files in a
 * temp folder. Only the two file dialogs are mocked: by default they act as if the user cancelled,
 * and a test queues one answer where it needs a choice. The setup builds `sign` and `handlers`,
 * which the tests share along with the folder, so each test uses file names of its own.
 */
import { copyFileSync, mkdirSync, mkdtempSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { testWorld } from '../../platform/crypto/test/openssl';
import { installHolder } from '../../platform/crypto/test/providerFolder';
import { signXml } from '../../platform/documents/test/signXml';
import { openOperations } from '../../src/backend/crypto/signing.fixture';
import { dataBase } from '../../src/backend/singletons';
import { DEFAULT_ATTACHMENTS_DIR } from '../../src/constants/paths';
import type { Handlers, SignatureRequests } from '../../src/types/messages';
import type { Application } from '../Application';
import { signatureHandlers } from './signatures';

const folder = mkdtempSync(join(tmpdir(), 'signatures.'));
/**
 * The default answer is a cancelled dialog. `mockResolvedValueOnce` overrides it for a single
 * call, after which undefined is back.
 */
const chooseFile = vi.fn((): Promise<string | undefined> => Promise.resolve(undefined));
const chooseFiles = vi.fn((): Promise<string[]> => Promise.resolve([]));
let handlers: Handlers<SignatureRequests>;
let sign: (name: string, signType: 'attached' | 'detached') => Promise<string>;

beforeAll(async () => {
  const { signFile } = await openOperations();
  const certPkiObject = installHolder(testWorld().ivan);
  // Writes a file whose content is its own name, signs it and returns the path of the signature.
  // Signing the same name twice therefore writes the same bytes again, and the earlier signature
  // still fits.
  sign = async (name, signType) => {
    const order = { selectedPath: '', deleteSourceFiles: false, willBeEncryptAfterSign: false };
    const signParams = { signType, settingsCMS: {} };
    const filePath = join(folder, name);
    writeFileSync(filePath, name);
    const rest = { ...order, signParams, isResultAnArchive: false };
    return (await signFile({ certPkiObject, filePath, ...rest })).files[0]!.path;
  };
  // Only the members that these handlers use are supplied, hence the cast.
  handlers = signatureHandlers({
    shell: { chooseFile, chooseFiles },
  } as unknown as Application);
});

it('checks a signature, and asks for its document when told to', async () => {
  const filepath = await sign('договор.pdf', 'detached');
  expect(await handlers.getSignProps({ filepath })).toEqual({
    data: [expect.objectContaining({ isValid: true })],
  });

  // Moving the document away leaves the signature alone in its place, so the search for the
  // document finds nothing.
  const moved = join(folder, 'другое имя');
  renameSync(join(folder, 'договор.pdf'), moved);
  expect(await handlers.getSignProps({ filepath })).toMatchObject({
    data: [{ isDetached: true, isValidSign: false }],
    errorMsgs: [
      {
        title: 'Не удалось найти исходный файл для подписи договор.pdf.sig',
        text: 'getSignProps: No sign content',
        service: 'Документы',
        operation: 'Проверка подписи',
      },
    ],
  });

  // `isTold` means the page already knows that the document is missing, so the notice must not
  // come again.
  expect(await handlers.getSignProps({ filepath, isTold: true })).not.toHaveProperty('errorMsgs');

  // The dialog is cancelled here, which must give an empty result with neither data nor an error.
  expect(await handlers.getSignProps({ filepath, showDialog: true })).toEqual({});
  chooseFile.mockResolvedValueOnce(moved);
  expect(await handlers.getSignProps({ filepath, showDialog: true })).toMatchObject({
    data: [{ isValid: true, originalFile: moved }],
  });

  // The document that the user had chosen no longer exists. The one beside the signature is not used instead.
  renameSync(moved, join(folder, 'договор.pdf'));
  // `isChosen` makes the handler keep the path without testing that it exists, so the check fails
  // on that very document although a fitting one is back beside the signature.
  const { data } = await handlers.getSignProps({ filepath, document: moved, isChosen: true });
  expect(data).toMatchObject([
    { isDetached: true, isValidSign: false, reason: 'Не найден подписанный документ' },
  ]);
  expect(data![0]!.originalFile).toBeUndefined();
  // The same missing path without `isChosen` is dropped, and the document beside the signature is
  // found again.
  expect(await handlers.getSignProps({ filepath, document: moved })).toMatchObject({
    data: [{ isValid: true }],
  });

  // A document that the user has chosen is checked, even if the right one is beside the signature.
  const other = join(folder, 'другой договор.pdf');
  writeFileSync(other, 'Другой договор');
  chooseFile.mockResolvedValueOnce(other);
  // Covers both ways to choose: through the dialog, and by a path remembered from an earlier
  // choice.
  for (const how of [{ showDialog: true }, { document: other, isChosen: true }]) {
    const [signer] = (await handlers.getSignProps({ filepath, ...how })).data!;
    expect(signer).toMatchObject({ isValid: false, originalFile: other });
    expect(signer).not.toHaveProperty('isOtherParams');
  }
});

// Two attachments share the name акт.txt. The signed one is stored as акт(1).txt, and the file
// that bears the plain name has other content, so picking the document by its file name alone
// would give an invalid signature.
it('checks the signature of a letter against the document that it came with', async () => {
  const stored = join(DEFAULT_ATTACHMENTS_DIR, '1');
  mkdirSync(stored, { recursive: true });
  copyFileSync(await sign('акт.txt', 'detached'), join(stored, 'акт.txt.sig'));
  copyFileSync(join(folder, 'акт.txt'), join(stored, 'акт(1).txt'));
  writeFileSync(join(stored, 'акт.txt'), 'Другой акт');
  // The rows build on each other: the folder belongs to account 1, the letter to folder 1 and the
  // attachments to letter 1.
  dataBase.run('INSERT INTO MailAccount (id) VALUES (1)');
  dataBase.run('INSERT INTO Folder (id, accountId) VALUES (1, 1)');
  dataBase.run('INSERT INTO Preview (id, folderId) VALUES (1, 1)');
  const add = 'INSERT INTO Attachment (previewId, filename, contentPath) VALUES (1, ?, ?)';
  // Each pair holds the name in the letter and the name on disk. They differ only for the second
  // document.
  for (const [filename, file] of [
    ['акт.txt', 'акт.txt'],
    ['акт.txt', 'акт(1).txt'],
    ['акт.txt.sig', 'акт.txt.sig'],
  ])
    dataBase.run(add, [filename, `1/${file}`]);
  const { data } = await handlers.getSignProps({ filepath: join(stored, 'акт.txt.sig') });
  expect(data).toMatchObject([{ isValid: true, originalFile: join(stored, 'акт(1).txt') }]);
});

it('says what is wrong with a file', async () => {
  const part = { id: 'a', xml: '<a Id="a">100</a>' };
  // The signature covers only the part with the id `a`. The element `b` lies outside it, which
  // makes the signature partial.
  const xml = `<x>${part.xml}<b>900</b>${signXml('', testWorld().ivan, { parts: [part] })}</x>`;
  const files = {
    'часть.xml': [xml, 'Подпись охватывает не весь документ часть.xml'],
    'текст.sig': ['текст', 'Не удалось открыть файл текст.sig'],
  };
  for (const [name, [content, title]] of Object.entries(files)) {
    const filepath = join(folder, name);
    writeFileSync(filepath, content!);
    const { data, errorMsgs } = await handlers.getSignProps({ filepath });
    expect(errorMsgs).toMatchObject([{ title, service: 'Документы', operation: 'Проверка подписи' }]);
    // Passes when `data` is undefined or some signer is not valid. An empty list would fail,
    // because `every` gives true for it.
    expect(data?.every(({ isValid }) => isValid)).not.toBe(true);
  }
});

it('finds out which of the chosen files are detached signatures of a document', async () => {
  const filepath = join(folder, 'акт.pdf');
  // Both signatures belong to the same unchanged document, so both are expected to be valid, in
  // the order of the request.
  const signPaths = [await sign('акт.pdf', 'detached'), await sign('акт.pdf', 'detached')];
  const attached = await sign('справка.pdf', 'attached');
  chooseFiles.mockResolvedValueOnce([...signPaths, attached]);
  const { data, errorMsgs } = await handlers.getDetachedSignPropsForFile({ filepath });
  expect(data?.map(({ path, signProps }) => [path, signProps[0]?.isValid])).toEqual(
    signPaths.map((path) => [path, true]),
  );
  // The attached signature is left out of the data and named in an error, without spoiling the
  // other two.
  expect(errorMsgs).toMatchObject([{ title: 'Файл справка.pdf.sig не является откреплённой подписью' }]);

  // One missing file fails the whole request: the two good signatures are not returned either.
  const lost = { filepath, signPaths: [...signPaths, join(folder, 'нет.sig')] };
  const failed = await handlers.getDetachedSignPropsForFile(lost);
  expect(failed.data).toEqual([]);
  expect(failed.errorMsgs?.map(({ text }) => text)).toEqual([expect.stringMatching(/^getFileInfo: ENOENT/)]);
  // No paths are given and the dialog mock is back to its empty default, so there is nothing to
  // check and nothing to report.
  expect(await handlers.getDetachedSignPropsForFile({ filepath })).toEqual({ data: [], errorMsgs: [] });
});
