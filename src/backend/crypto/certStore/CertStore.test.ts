/*
 * Drives a CertStore through requests, imports, exports and removals on a provider folder on disk,
 * with OpenSSL as the authority that issues certificates and as a second reader of the results.
 * The world of authorities and people is made once and shared, while the provider folder and the
 * store are new for each test. The temporary folder and the folder of requests are shared too, so
 * files of earlier tests may still lie there. Most tests act on the store and then compare its
 * content, the key containers and the files on disk, above all after a failure, when nothing may
 * be half done.
 */
import fs, {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { configureProvider, pki, utils } from '../../../../platform/crypto';
import {
  AUTHORITY,
  openssl,
  TestAuthority,
  testWorld,
  type Holder,
  type TestWorld,
} from '../../../../platform/crypto/test/openssl';
import { aProviderFolder, trustWorld } from '../../../../platform/crypto/test/providerFolder';
import { DEFAULT_REQUESTS_DIR, PROVIDER_DIR } from '../../../constants/paths';
import type { CertificateRequestParams, ImportedFile } from '../../../types/certificates';
import type { PkiItem } from '../../../types/pkiItem';
import { loadAllContainers, removeContainer } from '../keyContainers';
import { verdictOn } from '../pkiItems';
import { CertStore } from './CertStore';
import { handleCertificateImport } from './importCertificate';
import { requestFileName } from './requestFileName';

/**
 * Shared by the tests of this file: aFile replaces a file of the same name, and tests that count
 * files make a subfolder of their own.
 */
const folder = mkdtempSync(join(tmpdir(), 'certificates.'));
let world: TestWorld;
let provider: ReturnType<typeof aProviderFolder>;
let store: CertStore;

beforeAll(() => {
  world = testWorld();
  // Requests are saved here, and making one fails if the folder is missing.
  mkdirSync(DEFAULT_REQUESTS_DIR, { recursive: true });
});
// With an empty provider folder for each test, container names and certificates can be used again
// without meeting those of another test.
beforeEach(() => {
  provider = aProviderFolder();
  configureProvider(provider);
  store = new CertStore();
});

function aFile(name: string, content: string | Uint8Array): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

/**
 * One line for each item, in the order of the store, such as "CA: Корневой УЦ". A revocation list
 * has no subject, so its issuer stands for it.
 */
const contents = () =>
  store.items.map(({ category, subjectFriendlyName, issuerFriendlyName, type }) =>
    type === 'CRL' ? `${category}: список ${issuerFriendlyName}` : `${category}: ${subjectFriendlyName}`,
  );

/**
 * Parameters for a request that is accepted as it is. The argument replaces key parameters only; a
 * test that wants another subject or a self-signed certificate spreads the result. The name
 * contains quotes and a slash, and one field is blank, because these have to be handled on the way
 * to the subject and the file name.
 */
const aRequest = (more: Partial<CertificateRequestParams['CRKeyParametres']> = {}) =>
  ({
    certificateRequests: { '2_5_4_3': 'Ёлкина "Маша" 1/2', '2_5_4_6': 'RU', '2_5_4_10': '' },
    CRKeyParametres: {
      digitalSignature: true,
      nonRepudiation: true,
      '1_3_6_1_5_5_7_3_2': true,
      '1_3_6_1_5_5_7_3_4': true,
      identificationKind: '0',
      certificatePolicies: 'класс средства ЭП KC2',
      subjectSignTool: 'Криптопровайдер Кворвекс (версия 1.0)',
      containerName: 'key of masha',
      ...more,
    },
  }) satisfies CertificateRequestParams;

describe.each(['zode2012-256', 'zode2012-512'])('a certificate for a new key of the kind %s', (algorithm) => {
  it('is requested, issued and bound to its key', async () => {
    // Trusts the authorities first, so that the issued certificate has a chain to a trusted root.
    trustWorld(world);
    const copies = mkdtempSync(join(folder, 'copies'));
    // The request is made synchronously, and its result is handed on to be copied. The same file
    // must then be in the usual folder and in "copies".
    await store.copyRequest(store.certificateRequest(aRequest({ algorithm })), copies);
    const [listed] = store.find({ category: ['Request'] });
    const name = requestFileName(listed!);
    // The slash cannot stand in a file name and becomes a hyphen, while the quotes stay. The time
    // of the request comes last, with hyphens in place of the colons.
    expect(name).toMatch(
      RegExp(`^Ёлкина "Маша" 1-2_${algorithm}_\\d{4}-\\d\\d-\\d\\d \\d\\d-\\d\\d-\\d\\d\\.req$`),
    );
    const request = readFileSync(join(DEFAULT_REQUESTS_DIR, name));
    expect(readFileSync(join(copies, name))).toEqual(request);
    // OpenSSL checks the signature that the request carries, which proves that it was made with
    // the key whose public half it contains.
    const text = openssl(['req', '-verify', '-noout', '-text', '-nameopt', 'utf8'], {
      input: request,
    }).toString();
    // The line ends right after the country: the organisation was blank and has been left out
    // instead of being written as an empty value.
    expect(text).toContain('Subject: CN=Ёлкина "Маша" 1/2, C=RU\n');
    // Two patterns have alternatives, because OpenSSL shows an object identifier by its name if it
    // knows one, otherwise as a number.
    for (const extension of [
      /Key Usage: critical\s+Digital Signature, Non Repudiation\n/,
      /Extended Key Usage: \s+TLS Web Client Authentication, E-mail Protection\n/,
      /Policy: (1\.2\.643\.100\.113\.2|.* KC2)\n/,
      /1\.2\.643\.100\.114|identificationKind/,
    ]) {
      expect(text).toMatch(extension);
    }

    const path = aFile('masha.cer', world.issuer.issueOn(request));
    const { thumbprint, subjectName } = pki.Certificate.load(path);
    // Although the best store is asked for, there is no proposal: a certificate whose key is
    // present belongs among the own ones.
    expect(await store.importCertificate({ path, store: 'MyAll', getBestStore: true })).toEqual({
      success: true,
      itemType: 'cer',
      certificate: subjectName,
      hash: thumbprint,
    });
    const [own] = store.find({ category: ['MY'] });
    // The import was told nothing about a container, yet the certificate comes out linked to its
    // key.
    expect(own).toMatchObject({ hash: thumbprint, key: expect.stringMatching(/./) as string });
    // The full name has the form \\.\reader\container.
    expect(store.getContainerNameByCertificate(own!)).toMatch(/^\\\\\.\\[^\\]+\\key of masha$/);
    expect(store.privateKeyContainerTest(own!)).toEqual({ certificate: own, success: true, cancel: false });
    // The link holds from the other side too: the container refers to the certificate by its store
    // and thumbprint.
    const [container] = loadAllContainers();
    expect(container).toMatchObject({
      friendlyName: 'key of masha',
      reader: 'Хранилище ключей',
      certificate: { id: `MY_${thumbprint}` },
    });

    removeContainer(container!);
    // The certificate outlives its container. The test of the key then reports a failure as a
    // result, whereas a removal of the missing container throws.
    expect(store.privateKeyContainerTest(own!)).toMatchObject({ success: false, cancel: false });
    expect(() => store.removeContainerByCeritificate(own!)).toThrow(
      expect.objectContaining({
        text: 'removeContainerByCertificate: Не удалось найти контейнер по сертификату',
      }),
    );
  });
});

it('keeps a key until the last certificate for it is given up', async () => {
  const copies = mkdtempSync(join(folder, 'copies'));
  await store.copyRequest(store.certificateRequest(aRequest()), copies);
  const request = readFileSync(join(copies, readdirSync(copies)[0]!));
  // The older certificate is imported again after the renewed one, which must not make it the
  // certificate of the container again.
  for (const name of ['old.cer', 'renewed.cer', 'old.cer']) {
    const path = join(folder, name);
    // 86,400,000 ms are one day, so the old certificate starts two days ago and the renewed one
    // yesterday.
    const notBefore = new Date(Date.now() - (name === 'old.cer' ? 2 : 1) * 86_400_000);
    // The third round must find the file of the first. Issuing anew would give another
    // certificate, not a repeated import of the same one.
    if (!existsSync(path)) aFile(name, world.issuer.issueOn(request, { notBefore }));
    await store.importCertificate({ path, store: 'MyAll', getBestStore: true });
  }
  const [container] = loadAllContainers();
  expect(container?.certificate?.hash).toBe(pki.Certificate.load(join(folder, 'renewed.cer')).thumbprint);
  // Nothing below depends on which of the two comes first, since both are bound to the same key.
  const [one, other] = store.find({ category: ['MY'] });
  store.removeCertificate(one!);
  // The certificate is already gone from the store, but the key is still needed by the other one,
  // so the container is refused and the message names its holder.
  expect(() => store.removeContainerByCeritificate(one!)).toThrow(
    expect.objectContaining({ text: expect.stringContaining(`другому сертификату: Ёлкина "Маша" 1/2`) }),
  );
  expect(store.privateKeyContainerTest(other!).success).toBe(true);
  store.removeCertificate(other!);
  // The container still holds its certificate, which can be used without the store.
  expect(store.privateKeyContainerTest(container!.certificate!).success).toBe(true);
  // Now no certificate in the store needs the key. The outdated record still leads to the
  // container, and the result has no "removed", as there was no certificate left to take out.
  expect(store.removeContainerByCeritificate(other!)).toEqual({ container: 'key of masha' });
});

it('removes a certificate together with its key, or neither', async () => {
  // Two pairs of key and certificate, so that a removal which takes too much would be noticed.
  for (const containerName of ['one', 'other']) {
    store.certificateRequest({ ...aRequest({ containerName }), selfSigned: true });
  }
  const [own] = store.find({ category: ['MY'] });
  // Fails just once: a later call reaches the real function again, even before the spy is
  // restored.
  const deleting = vi.spyOn(utils.Csp, 'deleteContainer').mockImplementationOnce(() => {
    throw new Error('Диск защищён от записи');
  });
  expect(() => store.removeContainerByCeritificate(own!)).toThrow(
    expect.objectContaining({ text: expect.stringContaining('Диск защищён') as string }),
  );
  // The certificate is looked up anew instead of using the old record, because the question is
  // whether it is still in the store with a working key.
  expect(store.privateKeyContainerTest(store.find({ hash: own!.hash })[0]!).success).toBe(true);
  deleting.mockRestore();

  const { container, removed } = store.removeContainerByCeritificate(own!);
  expect(removed?.hash).toBe(own!.hash);
  const [left, ...others] = loadAllContainers();
  // Which of the two is found first is not fixed. The removed name and the remaining one are
  // therefore sorted together, and must be both names, with no further container.
  expect([[container, left!.friendlyName].sort(), others]).toEqual([['one', 'other'], []]);
  // The certificate that is left must belong to the container that is left, not to the removed
  // one.
  expect(store.find().map(({ hash }) => hash)).toEqual([left!.certificate!.hash]);
});

it('leaves the key alone that has come into a container of the same name', async () => {
  // Each call makes a new key, but under the same container name.
  const again = () => store.certificateRequest({ ...aRequest(), selfSigned: true });
  again();
  const { data } = await store.getItems();
  // A record as the user interface gets it, taken while the first key exists.
  const shown = data.find(({ category }) => category === 'MY')!;
  const [container] = loadAllContainers();
  store.removeContainerByCeritificate(shown);
  again();
  // Takes the new certificate out of the store, so that the refusal below cannot come from a
  // certificate that still needs the key. It has to come from the key being another one.
  store.removeCertificate(store.find({ category: ['MY'] })[0]!);
  // The records on the screen may be outdated.
  expect(() => store.removeContainerByCeritificate(shown)).toThrow();
  // The record of the container is as old as that of the certificate and must be refused as well,
  // although its name fits.
  expect(() => removeContainer(container!)).toThrow();
  expect(loadAllContainers()).toHaveLength(1);
});

it('imports all that a file holds, the certificate that the user means as the one asked for', async () => {
  const { root, issuer, ivan, revocationLists } = world;
  // The person comes last in the file, so taking the first certificate as the one meant would be
  // wrong.
  const certificates = [root, issuer, ivan].map(({ certificateFile }) =>
    readFileSync(certificateFile, 'latin1'),
  );
  // The list is turned into PEM, since binary data could not be joined with the other blocks as
  // text.
  const list = openssl(['crl', '-inform', 'DER'], { input: revocationLists[0]! }).toString();
  const path = aFile('все.pem', [...certificates, list].join('\n'));
  // There is no key for this person, so the store of own certificates does not fit. The result
  // proposes another one and imports nothing yet.
  const proposal = await store.importCertificate({ path, store: 'MyAll', getBestStore: true });
  const certificate = { subjectFriendlyName: 'Иванов Иван' };
  expect(proposal).toMatchObject({ success: false, bestStore: 'AddressBook', path, certificate });
  // The file was replaced while the user was asked.
  const digest = 'ab'.repeat(32);
  // A digest that does not belong to the file. It stands for the content that the user was asked
  // about, so the import must stop before it stores anything.
  await expect(store.importCertificate({ path, store: 'AddressBook', digest })).rejects.toMatchObject({
    text: expect.stringContaining('Файл изменился') as string,
  });
  expect(contents()).toEqual([]);
  // Not awaited, so that the loop below can watch the store fill up.
  const imported = store.importCertificate({ path, store: 'AddressBook', getBestStore: true });
  // Other requests can run between the imports, because a file may contain thousands of certificates.
  while (contents().length < 3) await nextTurn();
  // Exactly three of the four items: the import has let other work run before it stored the last
  // one.
  expect(contents()).toHaveLength(3);
  expect(await imported).toMatchObject({
    certificate: expect.stringContaining('CN=Иванов Иван') as string,
    others: [{ itemType: 'cer' }, { itemType: 'cer' }, { itemType: 'crl' }],
  });
  // The root lands among the intermediate authorities. That it came along with a person's
  // certificate is no reason to trust it.
  expect(contents().sort()).toEqual([
    'AddressBook: Иванов Иван',
    'CA: Выпускающий УЦ',
    'CA: Корневой УЦ',
    'CA: список Выпускающий УЦ',
  ]);
  // The user decides to trust the root.
  await store.importCertificate({ path: aFile('root.cer', root.certificate), store: 'CaAndRoot' });
  // One entry, not two: importing the root by itself moves it from "CA" to "ROOT".
  expect(contents().filter((one) => one.includes('Корневой'))).toEqual(['ROOT: Корневой УЦ']);
});

it('offers to trust the root that came along with the certificate for an own key', async () => {
  const copies = mkdtempSync(join(folder, 'copies'));
  await store.copyRequest(store.certificateRequest(aRequest()), copies);
  // The key was made by the store and remains there; only the request went to the authority.
  const own = world.issuer.issueOn(readFileSync(join(copies, readdirSync(copies)[0]!)));
  const chain = [world.issuer, world.root].map(({ certificateFile }) => readFileSync(certificateFile));
  // The issued certificate is converted to PEM first, like the two authorities that follow it in
  // the file.
  const path = aFile('ответ.pem', Buffer.concat([openssl(['x509'], { input: own }), ...chain]));
  const order = { path, store: 'MyAll', getBestStore: true };
  const { certificateFile, keyFile } = world.ivan;
  const inFile = [
    '-in',
    certificateFile,
    '-inkey',
    keyFile,
    '-certfile',
    aFile('цепочка.pem', Buffer.concat(chain)),
  ];
  const pfx = aFile('иван.pfx', openssl(['pkcs12', '-export', ...inFile, '-passout', 'pass:1']));
  // The same question for two kinds of file: a certificate whose key is already here, and a
  // PKCS#12 file that brings its key along.
  const orders = [order, { ...order, path: pfx, password: '1' }];
  // Imports both files one after the other and returns the root that each result offers, or
  // undefined. It is called before and after the root is trusted, so both files are imported
  // twice.
  const rootsIn = async () => {
    const results = [];
    for (const one of orders) results.push((await store.importCertificate(one)) as ImportedFile);
    return results.map(({ root }) => root);
  };
  const roots = await rootsIn();
  // The second offer shows that the first import did not trust the root by itself.
  expect(roots).toMatchObject([
    { subjectFriendlyName: 'Корневой УЦ' },
    { subjectFriendlyName: 'Корневой УЦ' },
  ]);
  // Does what follows when the user agrees: the offered record is turned back into a certificate
  // and put among the trusted roots.
  handleCertificateImport(store, store.getCertificate(roots[1]!), 'ROOT', '');
  expect(contents().filter((one) => one.includes('Корневой'))).toEqual(['ROOT: Корневой УЦ']);
  expect(await rootsIn()).toEqual([undefined, undefined]);

  // The issuing CA also has a self-signed certificate. The chain to the trusted root counts all the same.
  const subject = '/CN=Выпускающий УЦ/O=Проверка/C=RU';
  // A request with the key and the subject of the issuing authority. Signed by that same
  // authority, it becomes a certificate whose issuer and subject are equal.
  const request = openssl(['req', '-new', '-utf8', '-key', world.issuer.keyFile, '-subj', subject]);
  const twin = openssl(['x509'], { input: world.issuer.issueOn(request, { extensions: AUTHORITY }) });
  const both = aFile('ответ с двойником.pem', Buffer.concat([openssl(['x509'], { input: own }), twin]));
  // The file contains a self-signed certificate, yet none is offered, because the chain already
  // ends in a root that is trusted.
  expect(await store.importCertificate({ ...order, path: both })).not.toHaveProperty('root');
});

it('never makes a request over the key of another one', async () => {
  const first = store.certificateRequest(aRequest());
  // Other tests may have left requests here, so the list is compared with this state and not with
  // an empty one.
  const files = readdirSync(DEFAULT_REQUESTS_DIR);
  const failure = { title: 'Не удалось создать сертификат ', service: 'Сертификаты' };
  // The spaces around the first name are cut before the comparison, so it meets the existing
  // container. The second name is free, and the request fails because of its algorithm.
  for (const [params, text] of [
    [
      aRequest({ containerName: ' key of masha ' }),
      'certificateRequest: Контейнер «key of masha» уже существует',
    ],
    [
      aRequest({ algorithm: 'rsa', containerName: 'b' }),
      'certificateRequest: Неизвестный алгоритм ключа «rsa»',
    ],
  ] as const) {
    expect(() => store.certificateRequest(params)).toThrow(expect.objectContaining({ ...failure, text }));
  }
  expect(readdirSync(DEFAULT_REQUESTS_DIR)).toEqual(files);
  expect(loadAllContainers()).toHaveLength(1);
  // The key of the first request must still work: a failed request cleans up after itself, and
  // must not take the container of another one.
  expect(store.privateKeyContainerTest(store.find({ hash: first.thumbprint })[0]!).success).toBe(true);

  // The name of a container that cannot be read counts as taken. Otherwise, a failed request would delete its key.
  const keys = join(provider.folder, 'keys');
  for (const name of readdirSync(keys)) {
    // Deleted first, because changes within an existing file are noticed late.
    rmSync(join(keys, name));
    writeFileSync(join(keys, name), '');
  }
  expect(loadAllContainers()).toEqual([]);
  // The list leaves out what it cannot open, but the check for a free name must still see it.
  expect(store.isContainerTaken('key of masha')).toBe(true);
});

it('tells the place of a key from its name, whatever stands in that', async () => {
  // The full name of a container has backslashes as separators, so one inside the name could be
  // taken for the end of the reader's name.
  store.certificateRequest(aRequest({ containerName: 'a\\b' }));
  expect(loadAllContainers()).toMatchObject([{ friendlyName: 'a\\b', reader: 'Хранилище ключей' }]);
});

it('makes no request for nobody, and keeps one whose copy cannot be saved', async () => {
  const noFolder = join(folder, 'no such folder');
  // The first subject has only blanks and fails before a key is made. The second one is valid, and
  // just the copy fails. The last value lists the categories expected in the store, and its length
  // is also the number of containers.
  for (const [certificateRequests, text, made] of [
    [{ '2_5_4_3': ' ', '2_5_4_6': '' }, 'Не указано имя владельца сертификата', []],
    [aRequest().certificateRequests, `Запрос создан, но не сохранён в папке ${noFolder}`, ['Request']],
  ] as const) {
    // certificateRequest throws at once, while copyRequest rejects later. The async function turns
    // both into a rejection, so one check serves for both cases.
    const making = async () =>
      store.copyRequest(store.certificateRequest({ ...aRequest(), certificateRequests }), noFolder);
    await expect(making()).rejects.toMatchObject({ text: expect.stringContaining(text) as string });
    expect(store.items.map(({ category }) => category)).toEqual(made);
    expect(loadAllContainers()).toHaveLength(made.length);
  }
});

it('leaves no key behind when the request cannot be saved', async () => {
  // The key is made for the request, so when its file cannot be written the container has to be
  // taken back.
  rmSync(DEFAULT_REQUESTS_DIR, { recursive: true });
  expect(() => store.certificateRequest(aRequest())).toThrow();
  expect(loadAllContainers()).toEqual([]);
  // Needed again for the rest of this test and for the tests after it.
  mkdirSync(DEFAULT_REQUESTS_DIR);

  // The certificate file is already written, but flushing its folder to disk fails.
  const { fsyncSync } = fs;
  // Named imports of a built-in module do not follow a change of its object by themselves. The
  // sync call passes the replacement on to modules that have imported fsyncSync by name.
  const setSync = (fsync: typeof fsyncSync) => {
    Object.assign(fs, { fsyncSync: fsync });
    syncBuiltinESMExports();
  };
  setSync((file) => {
    // Finds the path behind the descriptor through /proc, so this works on Linux only. The pattern
    // matches the store folders themselves, not the files in them, which are flushed without an
    // error.
    if (/\/(MY|Request)$/.test(readlinkSync(`/proc/self/fd/${file}`))) throw new Error('EIO');
  });
  try {
    for (const selfSigned of [false, true])
      expect(() => store.certificateRequest({ ...aRequest(), selfSigned })).toThrow();
  } finally {
    // The replacement holds for the whole process, so it must go even if an expectation fails.
    setSync(fsyncSync);
  }
  // Certificate, key and request file are all taken back, for requests and for self-signed
  // certificates.
  expect([contents(), loadAllContainers(), readdirSync(DEFAULT_REQUESTS_DIR)]).toEqual([[], [], []]);
  // The same container name works at once, so the failed attempts have not left it taken.
  store.certificateRequest(aRequest());
});

it('tells the requests of namesakes with long names apart by their files', () => {
  // Fills the name up with the same letter to 64 characters: 61 before "шка", 53 before "шковое
  // поле". The date is equal, so only the names can tell the files apart.
  const nameOf = (end: string) =>
    requestFileName({ subjectName: `CN=${'Я'.repeat(64 - end.length)}${end}`, notBefore: new Date(0) });
  expect(nameOf('шка')).not.toBe(nameOf('шковое поле'));
  // This letter takes 4 bytes in UTF-8, so the name alone would have 64 × 4 = 256 bytes, more than
  // the 255 that common file systems allow. It has to be shortened by bytes, not by characters.
  const letters = requestFileName({ subjectName: `CN=${'𝒜'.repeat(64)}`, notBefore: new Date(0) });
  expect(Buffer.byteLength(letters)).toBeLessThan(250);
});

it('makes a certificate that signs itself, which nobody trusts by that', async () => {
  store.certificateRequest({ ...aRequest(), selfSigned: true });
  expect(contents()).toEqual(['MY: Ёлкина "Маша" 1/2']);
  expect(loadAllContainers()).toMatchObject([{ certificate: { isSelfSigned: true } }]);
  // Being its own issuer does not make it a trusted root, so the verdict is negative although the
  // key is present.
  expect(await verdictOn(store.getCertificate(store.items[0]!))).toMatchObject({ status: false });
});

describe('a certificate file', () => {
  // Gives the category in which the certificate landed, or the proposed one with a question mark
  // when nothing was imported. Reading the first item is enough, because the store is empty
  // before.
  const imported = async (who: Holder, section: string | undefined, getBestStore: boolean) => {
    const path = aFile('a.cer', who.certificate);
    const result = await store.importCertificate({ path, store: section, getBestStore });
    return result.success ? contents()[0]?.split(':')[0] : `${result.bestStore}?`;
  };

  // When proposals are wanted, a store that does not suit the certificate leads to a question.
  // Otherwise the wish is followed as far as the certificate allows: Ivan's is not self-signed, so
  // even "ROOT" puts it into "CA". "CaAndRoot" picks one of the two by the kind of authority.
  // Without any section there is a question even if proposals are off.
  it.each([
    ['ivan', 'AddressBook', true, 'AddressBook'],
    ['ivan', 'MyAll', true, 'AddressBook?'],
    ['ivan', 'MyAll', false, 'MY'],
    ['ivan', 'CaAndRoot', true, 'AddressBook?'],
    ['ivan', 'CaAndRoot', false, 'CA'],
    ['ivan', 'ROOT', false, 'CA'],
    ['ivan', 'CRL', false, 'AddressBook'],
    ['issuer', 'CaAndRoot', true, 'CA'],
    ['issuer', 'CaAndRoot', false, 'CA'],
    ['root', 'CaAndRoot', true, 'ROOT'],
    ['root', 'AddressBook', true, 'ROOT?'],
    ['root', 'AddressBook', false, 'AddressBook'],
    ['root', undefined, false, 'ROOT?'],
  ] as const)(
    'of %s, asked for in %s (proposals: %s), goes to %s',
    async (who, section, isAsking, category) => {
      expect(await imported(world[who], section, isAsking)).toBe(category);
    },
  );

  it('of another kind, or damaged, says so', async () => {
    // Imports the file twice: once to check the title and the beginning of the text, once to
    // return the text without "importCertificate: ", which has 19 characters.
    const failing = async (name: string, content: string | Uint8Array) => {
      const path = aFile(name, content);
      await expect(store.importCertificate({ path })).rejects.toMatchObject({
        title: `Не удалось импортировать сертификат ${path}`,
        text: expect.stringMatching(/^importCertificate: /) as string,
      });
      return store.importCertificate({ path }).catch(({ text }: { text: string }) => text.slice(19));
    };
    expect(await failing('a.cer', 'текст')).toMatch(/^Неизвестный формат файла\. .*\.cer/);
    // The first 300 bytes still look like a certificate, so the file counts as damaged and not as
    // one of an unknown format.
    expect(await failing('a.cer', world.ivan.certificate.subarray(0, 300))).toBe('Файл повреждён');
    expect(contents()).toEqual([]);
  });

  it('with an authority of past years beside the renewed one has that one trusted', async () => {
    const subject = '/CN=Обновлённый УЦ';
    const past = { notBefore: new Date(2015, 0), notAfter: new Date(2020, 0) };
    // Two authorities with the same subject, of which the first expired in 2020. It also comes
    // first in the file, so neither the name nor the order can decide for the right one.
    const files = [new TestAuthority({ subject, ...past }), new TestAuthority({ subject })];
    const pems = files.map(({ certificateFile }) => readFileSync(certificateFile, 'latin1'));
    const path = aFile('корневые.cer', pems.join(''));
    await store.importCertificate({ path, store: 'CaAndRoot', getBestStore: true });
    const { thumbprint } = pki.Certificate.import(files[1]!.certificate);
    // Only the renewed certificate is trusted, as the thumbprint shows.
    expect(store.find({ category: ['ROOT'] }).map(({ hash }) => hash)).toEqual([thumbprint]);
  });

  it('with a chain and further authorities has all roots trusted where it is imported among authorities', async () => {
    // The issuing authority, its root, an unrelated root and a person, in this order. The first
    // three are also imported without the person below.
    const pems = [world.issuer, world.root, new TestAuthority({ subject: '/CN=Другой УЦ' }), world.ivan].map(
      ({ certificateFile }) => readFileSync(certificateFile, 'latin1'),
    );
    // The imports build on each other, so each result contains what the earlier ones have stored.
    const importInto = async (section: string, content: string[]) => {
      const path = aFile('цепочка.pem', content.join(''));
      await store.importCertificate({ path, store: section, getBestStore: section === 'CaAndRoot' });
      return contents().sort();
    };
    const [authorities, person] = [pems.slice(0, 3), 'AddressBook: Иванов Иван'];
    const untrusted = ['CA: Выпускающий УЦ', 'CA: Другой УЦ', 'CA: Корневой УЦ'];
    expect(await importInto('AddressBook', pems)).toEqual([person, ...untrusted]);
    // The person is the certificate meant here, and does not suit this section. The call ends with
    // a proposal, and the store stays as it was.
    expect(await importInto('CaAndRoot', pems)).toEqual([person, ...untrusted]);
    const trusted = ['CA: Выпускающий УЦ', 'ROOT: Другой УЦ', 'ROOT: Корневой УЦ'];
    // Without the person, the file is one of authorities. Both roots move to the trusted ones, the
    // issuing authority stays in "CA".
    expect(await importInto('CaAndRoot', authorities)).toEqual([person, ...trusted]);
  });

  it('gives all that it holds but what is damaged, and tells of that', async () => {
    const [damaged, ivan, anna] = ['rsa', 'ivan', 'anna512'].map((who) =>
      readFileSync(world[who as 'ivan'].certificateFile, 'latin1'),
    );
    // Puts one more character into the base64 text of the first certificate. Its BEGIN and END
    // lines remain, so it is counted as a damaged certificate and the next ones are still found.
    const path = aFile('все.pem', [damaged!.replace(/M../, 'MII/'), ivan, anna].join(''));
    const result = await store.importCertificate({ path, store: 'AddressBook', getBestStore: true });
    expect(result).toMatchObject({ success: true, others: [{ itemType: 'cer' }], damaged: 1 });
    expect(contents()).toHaveLength(2);
  });
});

describe('a PKCS#12 file', () => {
  const PASSWORD = 'Пароль Ёжика №1';
  // The root is put in beside the key and its certificate, so that an import has several things to
  // store, and can fail after the first of them.
  const pkcs12 = (
    name: string,
    { keyFile, certificateFile }: Pick<Holder, 'keyFile' | 'certificateFile'>,
  ) => {
    const files = ['-inkey', keyFile, '-in', certificateFile, '-certfile', world.root.certificateFile];
    return aFile(name, openssl(['pkcs12', '-export', ...files, '-passout', `pass:${PASSWORD}`]));
  };
  // Reduces an import to one value: "imported", the text of an error, or whether the password was
  // wrong. False means that a password is needed and none was given.
  const messageOf = (path: string, password?: string) =>
    store.importCertificate({ path, password }).then(
      (result) => (result.success ? 'imported' : 'isPasswordWrong' in result && result.isPasswordWrong),
      ({ text }: { text: string }) => text.slice('importCertificate: '.length),
    );

  it('is imported whole under its password, or not at all', async () => {
    const path = pkcs12('ivan.pfx', world.ivan);
    const bytes = readFileSync(path);
    // Buffer.from copies the bytes, so the original stays whole for the later steps. Ten bytes are
    // overwritten and the length stays the same.
    const damaged = Buffer.from(bytes).fill(0x55, 700, 710);
    expect(await messageOf(path)).toBe(false);
    expect(await messageOf(path, 'пароль')).toBe(true);
    // An empty password counts as an attempt, unlike one that is left out.
    expect(await messageOf(path, '')).toBe(true);
    expect(await messageOf(aFile('a.pfx', damaged), PASSWORD)).toBe('Файл повреждён');
    expect(await messageOf(aFile('a.pfx', bytes.subarray(0, 900)), PASSWORD)).toBe('Файл повреждён');
    openssl(['dsaparam', '-genkey', '-noout', '-out', join(folder, 'dsa.key'), '1024']);
    // A kind of key that OpenSSL can pack but the store does not take. The file itself is in
    // order, so the message must speak of the key.
    const dsa = { keyFile: join(folder, 'dsa.key'), certificateFile: join(folder, 'dsa.pem') };
    const subject = ['-sha256', '-subj', '/CN=dsa'];
    openssl(['req', '-x509', '-key', dsa.keyFile, ...subject, '-out', dsa.certificateFile]);
    expect(await messageOf(pkcs12('dsa.pfx', dsa), PASSWORD)).toBe(
      'Закрытые ключи вида dsa не поддерживаются',
    );
    // A folder in the place of the root's file makes the last step of the import fail.
    const { thumbprint } = pki.Certificate.import(world.root.certificate);
    const obstacle = join(provider.folder, 'stores', 'CA', `${thumbprint}.cer`, 'x');
    mkdirSync(obstacle, { recursive: true });
    expect(await messageOf(path, PASSWORD)).toMatch(/^E[A-Z]+: /);
    // The key and the own certificate were stored before the root failed, and must have been taken
    // back.
    expect([contents(), loadAllContainers()]).toEqual([[], []]);

    // A provider folder without the obstacle. The store is the same object and goes on with the
    // new folder.
    configureProvider(aProviderFolder());
    // Text after the end of the PKCS#12 data, as it may remain from an e-mail, must not count as
    // damage.
    const followed = aFile('b.pfx', Buffer.concat([bytes, Buffer.from('\r\n--boundary--')]));
    expect(await messageOf(followed, PASSWORD)).toBe('imported');
    expect(contents()).toEqual(['MY: Иванов Иван', 'CA: Корневой УЦ']);
    // A file with a certificate but no key is imported all the same, and the result says that the
    // key is missing.
    const anna = ['-nokeys', '-in', world.anna512.certificateFile, '-passout', 'pass:1'];
    const keyless = { path: aFile('anna.pfx', openssl(['pkcs12', '-export', ...anna])), password: '1' };
    expect(await store.importCertificate(keyless)).toMatchObject({ success: true, hasNoKey: true });
  });

  it('gives its key also when a certificate beside it cannot be read, and tells of that', async () => {
    const { keyFile, certificateFile } = world.ivan;
    const files = ['-inkey', keyFile, '-in', certificateFile, '-certfile', world.root.certificateFile];
    // Without encryption and without a checksum over the whole, the root stands in the file byte
    // for byte. It can be found and altered, and the file still opens.
    const open = ['-keypbe', 'NONE', '-certpbe', 'NONE', '-nomac', '-passout', 'pass:'];
    const bytes = openssl(['pkcs12', '-export', ...files, ...open]);
    const root = bytes.indexOf(world.root.certificate);
    // Changes one byte within the root and keeps the length, so the structure around it can still
    // be read.
    bytes[bytes.indexOf('Z', root)] = 0x21;
    const result = await store.importCertificate({ path: aFile('a.pfx', bytes), password: '' });
    // The root is counted as damaged, but the import succeeds, since the key and its own
    // certificate are complete.
    expect(result).toEqual({ success: true, itemType: 'pfx', damaged: 1 });
    expect(contents()).toEqual(['MY: Иванов Иван']);
    expect(loadAllContainers()).toHaveLength(1);
  });

  it('is written for an exportable key, never without a password', async () => {
    await store.importCertificate({ path: pkcs12('ivan.pfx', world.ivan), password: PASSWORD });
    const [ivan] = store.find({ category: ['MY'] });
    // A key that came in a file may leave in one.
    expect(store.getStatusExportablePrivateKey(ivan!)).toBe(true);
    const outFilePath = join(folder, 'out.pfx');
    const order = { certificate: ivan!, exportPrivateKey: true, outFilePath };
    // Refused before the file is created, as the listing below shows: a private key must not be
    // written unprotected.
    await expect(store.exportCertificate({ ...order, password: '' })).rejects.toMatchObject({
      title: 'Не удалось экспортировать сертификат ',
    });
    expect(readdirSync(folder)).not.toContain('out.pfx');
    // Without a path the call gives true, even though no password is given.
    expect(await store.exportCertificate({ ...order, outFilePath: undefined })).toBe(true);
    await store.exportCertificate({ ...order, password: 'Щит' });
    // OpenSSL opens the file with the same Cyrillic password, so other programs can read what is
    // exported.
    const opened = openssl(['pkcs12', '-in', outFilePath, '-nodes', '-passin', 'pass:Щит']).toString();
    expect(opened).toContain('BEGIN PRIVATE KEY');

    store.certificateRequest({ ...aRequest(), selfSigned: true });
    const masha = store.find({ category: ['MY'] }).find(({ hash }) => hash !== ivan!.hash)!;
    // A key made here for a request is not exportable, as the parameters do not ask for it.
    expect(store.getStatusExportablePrivateKey(masha)).toBe(false);
  });
});

it('keeps revocation lists with their state, and lets them go again', async () => {
  // Puts in only the list of the root, so that the list of the issuing authority is new when it is
  // imported below.
  trustWorld({ ...world, revocationLists: [world.root.revocationList()] });
  const path = aFile('список "1" $(x).crl', world.revocationLists[0]!);
  const { issuerName } = pki.CRL.load(path);
  // A revocation list goes to its place without a proposal, whatever store is asked for. Its
  // result names the issuer and has no hash.
  expect(await store.importCertificate({ path, store: 'MyAll', getBestStore: true })).toEqual({
    success: true,
    itemType: 'crl',
    certificate: issuerName,
  });
  const listed = await store.getItems();
  const list = listed.data.find((item) => item.issuerName === issuerName && item.type === 'CRL')!;
  expect(list).toMatchObject({ category: 'CA', statusCRL: true });
  expect(listed.data[0]).toMatchObject({ isSelfSigned: true, eku: [] });
  await store.exportCRL(list, join(folder, 'out.crl'));
  // The export gives the very bytes that were imported, which the signature of the list depends
  // on.
  expect(readFileSync(join(folder, 'out.crl')).equals(world.revocationLists[0]!)).toBe(true);
  // The record must tell which provider it comes from. Without that, nothing is removed.
  expect(() => store.removeCRL({ ...list, provider: undefined })).toThrow(
    expect.objectContaining({ text: 'removeCRL: Неизвестный провайдер' }),
  );
  store.removeCRL(list);
  expect(contents()).not.toContain('CA: список Выпускающий УЦ');
  expect(() => store.removeCertificate(list)).toThrow(
    expect.objectContaining({ text: 'removeCertificate: В хранилище нет этого объекта' }),
  );
});

it('says once which files of keys and certificates are damaged', async () => {
  store.certificateRequest(aRequest());
  // One file of a key and one of a request, in this order. The messages below come the other way
  // round: certificates first, then keys.
  const files = ['keys', 'stores/Request'].map((place) => {
    const inside = join(provider.folder, place);
    return join(
      inside,
      readdirSync(inside).find((name) => /\.(key|cer)$/.test(name))!,
    );
  });
  expect((await store.getItems()).errorMsgs).toEqual([]);
  for (const path of files) {
    // The first 99 bytes of the real file: its beginning is right, but the rest is missing.
    const part = readFileSync(path).subarray(0, 99);
    rmSync(path);
    writeFileSync(path, part);
  }
  // Keeps the expected errors out of the output of the test run.
  vi.spyOn(console, 'error').mockReturnValue();
  expect((await store.getItems()).errorMsgs).toMatchObject([
    { title: 'В списке не хватает сертификатов: файлы хранилища повреждены', text: files[1] },
    { title: 'Закрытые ключи не открываются: их файлы повреждены', text: files[0] },
  ]);
  // The files are still damaged, but these have been reported already, and the list can be loaded
  // often.
  expect((await store.getItems()).errorMsgs).toEqual([]);
});

it('goes on without the provider, with an empty store', async () => {
  // Modules are evaluated once, and the paths are derived from HOME at that time. The reset and
  // the new HOME must therefore come before the dynamic imports, which then load fresh copies.
  vi.resetModules();
  vi.stubEnv('HOME', mkdtempSync(join(folder, 'home')));
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const own = (await import('../../../constants/paths')).PROVIDER_DIR;
  // Guards the next steps: if the path had not changed, the obstacle would be put where the other
  // tests have their provider.
  expect(own).not.toBe(PROVIDER_DIR);
  mkdirSync(dirname(own), { recursive: true });
  // No folder can be made where a file stands, so the provider cannot start.
  writeFileSync(own, 'a file in the place of the folder');
  const without = new (await import('./CertStore')).CertStore();
  // The list is empty and has no messages, so the program can open without the provider.
  expect(await without.getItems()).toEqual({ data: [], errorMsgs: [] });
  const item: PkiItem = { x509: Buffer.from(world.ivan.certificate).toString('base64') };
  // What needs no provider still gives an answer, while certInfoToPem and the import below fail
  // with a message that says what is missing.
  expect(await without.exportCertificate({ certificate: item })).toBe(true);
  expect(without.getStatusExportablePrivateKey(item)).toBe(false);
  expect(() => without.certInfoToPem(item)).toThrow('CSP is not available');
  await expect(without.importCertificate({ path: world.ivan.certificateFile })).rejects.toMatchObject({
    text: 'importCertificate: CSP is not available',
  });
  // The cause is not lost: it goes to the console, though not to the user.
  expect(errors).toHaveBeenCalledWith('loadStore error:', expect.anything());
  vi.unstubAllEnvs();
});
