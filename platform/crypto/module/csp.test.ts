/*
 * Tests requests, key containers, PKCS#12 files, chains and the certificate store through the
 * public module, with openssl as the independent party that writes or reads the files. The test
 * world is built once, while the provider is configured anew before each test, so a test may
 * delete certificates or drop the provider without disturbing the next. Calling configureProvider
 * again inside a test either gives an empty provider or, with the same folder, makes it start over
 * from what is on disk.
 */
import { readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { DataFormat, common, configureProvider, pki, pkistore, utils } from '../index';
import { parsePkcs8 } from '../keys/privateKey';
import type { KeyContainer } from '../provider/keyContainers';
import { provider } from '../provider/provider';
import { openssl, testFile, testFolder, testWorld, type TestWorld } from '../test/openssl';
import { aProviderFolder, done, installHolder, trustWorld } from '../test/providerFolder';

const { Csp } = utils;
let world: TestWorld;
let store: pkistore.PkiStore;
let handle: object;

beforeAll(() => {
  world = testWorld();
});
// The provider has to be configured before trustWorld, which fills the stores of the current
// provider; a folder configured without it starts with an empty store.
beforeEach(() => {
  configureProvider(aProviderFolder());
  trustWorld(world);
  store = new pkistore.PkiStore('cache.json');
  handle = new pkistore.StoreProvider().handle;
});

/**
 * The container name depends on the algorithm alone, so two requests for the same algorithm
 * compete for one name. Nothing is generated for the provider's folder until the request is saved,
 * which is where a clash shows up.
 */
function aRequest(algorithm: string): pki.CertificationRequest {
  const request = new pki.CertificationRequest();
  request.subject = [
    { type: '2.5.4.3', value: 'Сидоров "Сид" Пётр' },
    { type: '2.5.4.6', value: 'RU' },
    { type: '2.5.4.10', value: '' },
  ];
  const extensions = new pki.ExtensionCollection();
  extensions.push(new pki.Extension(new pki.Oid('keyUsage'), 'critical,digitalSignature,keyEncipherment'));
  // An empty value leaves the extension without data, and a request omits such an extension
  // instead of encoding it.
  extensions.push(new pki.Extension(new pki.Oid('subjectSignTool'), ''));
  request.extensions = extensions;
  request.pubKeyAlgorithm = algorithm;
  request.containerName = `ключ ${algorithm}`;
  return request;
}

describe('a certificate request', () => {
  it.each(['zode2012-256', 'zode2012-512'])('becomes a certificate that finds its %s key', (algorithm) => {
    const request = aRequest(algorithm);
    const path = join(testFolder(), `${algorithm}.req`);
    request.save(path);
    // With the utf8 name option openssl prints the Cyrillic subject as it is; by default it would
    // escape those characters and the comparison below would fail.
    const text = openssl(['req', '-verify', '-noout', '-text', '-nameopt', 'utf8', '-in', path]).toString();
    expect(text).toContain('CN=Сидоров "Сид" Пётр, C=RU');
    expect(text).toContain('Digital Signature, Key Encipherment');

    const issued = pki.Certificate.import(
      world.issuer.issueOn(readFileSync(path), { extensions: ['keyUsage = digitalSignature'] }),
    );
    const name = Csp.getContainerNameByCertificate(issued);
    // The full name has the form \\.\reader\name, and the pattern doubles the backslashes to match
    // them literally. The issued certificate carries no container name, so this one was found by
    // its public key.
    expect(name).toMatch(/^\\\\\.\\[^\\]+\\ключ zode2012/);
    // The certificate must be put into the container first, because the next call copies it from
    // there to MY and throws if the container has none.
    Csp.installCertificateToContainer(issued, name, 80);
    Csp.installCertificateFromContainer(name, 80, 'any');
    const [item] = store.find({ category: ['MY'] });
    expect(item).toMatchObject({ hash: issued.thumbprint, subjectFriendlyName: 'Сидоров "Сид" Пётр' });
    expect(item?.key).not.toBe('');
    // The request did not ask for an exportable key, so the key can be used but not written to a
    // PKCS#12 file.
    expect(Csp.isHaveExportablePrivateKey(issued)).toBe(false);
    expect(() => Csp.certToPkcs12(issued, true, 'x')).toThrow('неэкспортируемый');
  });

  it('keeps one key pair for its files and its own certificate', () => {
    const request = aRequest('zode2012-256');
    const [first, second] = ['1.req', '2.req'].map((name) => join(testFolder(), name)) as [string, string];
    request.save(first);
    request.save(second, DataFormat.DER);
    const der = openssl(['req', '-in', first, '-outform', 'DER']);
    // Both files hold the same bytes, signature included, once the first is converted to DER. A
    // second key pair or a changed subject would show up here.
    expect(readFileSync(second)).toEqual(der);
    // The lifetime is given in seconds, so 60 becomes 60,000 ms between the two dates. The serial
    // number is given in decimal and read back as hex in whole bytes: 123456789 is 75BCD15, padded
    // to 075BCD15.
    const certificate = request.toCertificate(60, '123456789');
    expect(certificate.serialNumber).toBe('075BCD15');
    expect(certificate.isSelfSigned).toBe(true);
    expect(certificate.notAfter.getTime() - certificate.notBefore.getTime()).toBe(60_000);
    expect(Csp.enumContainers(80)).toHaveLength(1);
    store.addCert(handle, 'Request', certificate, undefined, 80);
    expect(store.find({ category: ['Request'] })[0]?.key).not.toBe('');

    // A new request object with an equal container name must fail on saving, since taking over the
    // name would replace the key pair of the first request.
    const sameName = aRequest('zode2012-256');
    expect(() => sameName.save(first)).toThrow('уже существует');
  });
});

describe('PKCS#12 files', () => {
  it('go to openssl and back, and never bring a trusted root along', () => {
    const log = testFile('provider.log', '');
    const logger = common.Logger.start(log);
    const ivan = installHolder(world.ivan);
    const path = join(testFolder(), 'ivan.p12');
    Csp.certToPkcs12(ivan, true, 'пароль').save(path);
    const pem = openssl(['pkcs12', '-in', path, '-nodes', '-passin', 'pass:пароль']).toString();
    expect(pem).toContain('PRIVATE KEY');

    const root = ['-certfile', world.root.certificateFile];
    const files = ['-inkey', world.anna512.keyFile, '-in', world.anna512.certificateFile, ...root];
    const theirs = testFile('anna.p12', '');
    openssl(['pkcs12', '-export', ...files, '-passout', 'pass:1', '-out', theirs]);
    // An empty provider makes the import start from nothing; otherwise the container of the first
    // holder and the trusted world would appear in the lists below.
    configureProvider(aProviderFolder());
    const file = pki.PKCS12.load(theirs);
    // A wrong password must leave no trace, so the store is checked before the right one is tried.
    expect(() => Csp.importPkcs12(file, 'другой')).toThrow();
    expect(store.find()).toEqual([]);
    // Importing the same file twice must add neither a second store entry nor a second container.
    Csp.importPkcs12(file, '1');
    Csp.importPkcs12(file, '1');
    // The file also carries the root certificate, which lands in CA and not in ROOT. Importing a
    // file therefore cannot make its root trusted.
    expect(store.find().map(({ category, subjectFriendlyName }) => [category, subjectFriendlyName])).toEqual([
      ['MY', 'Анна Петрова'],
      ['CA', 'Корневой УЦ'],
    ]);
    expect(Csp.enumContainers(80)).toHaveLength(1);

    logger.stop();
    const written = readFileSync(log, 'utf8');
    // Proves that the log was really written; without this the check for passwords would also pass
    // on an empty file.
    expect(written).toContain('Анна Петрова');
    expect(written).not.toMatch(/пароль|другой/);
  });
});

describe('a PKCS#12 file', () => {
  // Has openssl pack the holder's key and certificate under the password "1". Further arguments go
  // to the end of the command, for example a friendly name for the key.
  const exported = (more: readonly string[] = []) => {
    const { keyFile, certificateFile } = world.ivan;
    const path = testFile('ivan.p12', '');
    const files = ['-inkey', keyFile, '-in', certificateFile, '-passout', 'pass:1', '-out', path];
    openssl(['pkcs12', '-export', ...files, ...more]);
    return pki.PKCS12.load(path);
  };

  it('brings a key back whose container no longer opens', () => {
    const settings = aProviderFolder();
    configureProvider(settings);
    provider().containers.create('мой ключ', parsePkcs8(world.ivan.key), false);
    // Keeps the old folder but takes the remaining settings from a new one. The container is still
    // listed, yet its key can no longer be unsealed.
    configureProvider({ ...aProviderFolder(), folder: settings.folder });
    const lost = provider().containers.get('мой ключ');
    expect(() => provider().containers.openKey(lost)).toThrow();
    Csp.importPkcs12(exported(), '1');
    // The import must repair the existing container: there is still only one, with its old name
    // and its key still not exportable.
    const [restored, second] = provider().containers.list();
    expect(second).toBeUndefined();
    expect(restored).toMatchObject({ name: 'мой ключ', exportable: false });
    const key = parsePkcs8(provider().containers.openKey(restored!));
    expect(key).toEqual(parsePkcs8(world.ivan.key));
  });

  it('brings a key back whose container is damaged and still holds its name', () => {
    const settings = aProviderFolder();
    configureProvider(settings);
    Csp.importPkcs12(exported(), '1');
    const { containers } = provider();
    const [{ unique, spki }] = containers.list() as [KeyContainer];
    // Emptying the key file damages the container, and configuring the provider again makes it
    // read the folder afresh. The damaged container is no longer listed but still occupies its
    // name, so the restored key gets the suffix "(2)".
    writeFileSync(join(containers.path, `${unique}.key`), '');
    configureProvider(settings);
    expect(provider().containers.list()).toEqual([]);
    Csp.importPkcs12(exported(), '1');
    expect(provider().containers.ofPublicKey(spki)).toMatchObject({ name: 'Иванов Иван (2)' });
  });

  it('brings a key back that only the memory of this process still holds', () => {
    const settings = aProviderFolder();
    configureProvider(settings);
    Csp.importPkcs12(exported(), '1');
    const { containers } = provider();
    const [{ unique, spki }] = containers.list() as [KeyContainer];
    // Sets the folder's modification time to a fixed old value, which the next list() sees.
    // Overwriting an existing file does not touch the folder's time, so nothing about the folder
    // hints that the key file is now empty.
    utimesSync(containers.path, 1, 1);
    containers.list();
    writeFileSync(join(containers.path, `${unique}.key`), '');
    Csp.importPkcs12(exported(), '1');
    // Starting over from disk shows whether the import really wrote the key again or merely relied
    // on the container in memory.
    configureProvider(settings);
    expect(provider().containers.ofPublicKey(spki)).toMatchObject({ name: 'Иванов Иван' });
  });

  // Only the part after the last backslash becomes the container name. If that part is empty, the
  // name of the certificate's holder is used.
  it.each([
    ['\\\\.\\REGISTRY\\work', 'work'],
    ['\\\\.\\REGISTRY\\', 'Иванов Иван'],
  ])('may name its key %s', (friendlyName, name) => {
    configureProvider(aProviderFolder());
    Csp.importPkcs12(exported(['-name', friendlyName]), '1');
    expect(provider().containers.list()).toMatchObject([{ name }]);
  });
});

describe('chains', () => {
  const chainState = (der: Uint8Array): Promise<boolean> => {
    const certificate = pki.Certificate.import(der);
    return done((callback) => Csp.verifyCertificateChainAsync(certificate, callback));
  };

  it('tell valid certificates from revoked, expired and untrusted ones', async () => {
    expect(await chainState(world.ivan.certificate)).toBe(true);
    expect(await chainState(world.root.certificate)).toBe(true);
    expect(await chainState(world.revoked.certificate)).toBe(false);
    expect(await chainState(world.expired.certificate)).toBe(false);
  });

  it('hold the certificate first and the root last, or end in an error', async () => {
    const ivan = pki.Certificate.import(world.ivan.certificate);
    const build = () => done<pki.CertificateCollection>((callback) => Csp.buildChainAsync(ivan, callback));
    const chain = await build();
    expect([0, 1, 2].map((i) => chain.items(i).subjectFriendlyName)).toEqual([
      'Иванов Иван',
      'Выпускающий УЦ',
      'Корневой УЦ',
    ]);
    // A chain of three has the indexes 0 to 2, so index 3 must throw and not return undefined.
    expect(() => chain.items(3)).toThrow('BaseObjectCheck::Wrong incoming object for wrap function');
    // Without the issuer in CA the chain has a gap, and the error names the missing issuer.
    store.deleteCert(handle, 'CA', chain.items(1));
    await expect(build()).rejects.toThrow('Выпускающий УЦ');
  });

  it('do not trust a root outside ROOT, nor a certificate in ROOT that does not sign itself', async () => {
    const [root] = store.find({ category: ['ROOT'] });
    const certificate = store.getItem(root!) as pki.Certificate;
    store.deleteCert(handle, 'ROOT', certificate);
    store.addCert(handle, 'CA', certificate);
    // The chain can still be built from the holder through the issuer to the root, but no longer
    // ends in trust: the root now lies in CA, and the issuer's certificate in ROOT is signed by
    // another.
    store.addCert(handle, 'ROOT', pki.Certificate.import(world.issuer.certificate));
    expect(await chainState(world.ivan.certificate)).toBe(false);
  });

  it('take a revocation list only from its trusted issuer', () => {
    const list = pki.CRL.import(world.revocationLists[0]!);
    expect(Csp.verifyCRL(list)).toBe(true);
    // Works on a copy, because the world is shared by the tests. The last byte of a CRL belongs to
    // its signature, so flipping one bit leaves the list readable but breaks the signature.
    const forged = Buffer.from(world.revocationLists[0]!);
    forged[forged.length - 1]! ^= 1;
    expect(Csp.verifyCRL(pki.CRL.import(forged))).toBe(false);
  });
});

it('the store finds items by their fields and gives objects back', () => {
  installHolder(world.ivan);
  const [ivan] = store.find({ type: ['CERTIFICATE'], subjectFriendlyName: 'Иванов Иван' });
  const { issuerName, serial } = ivan!;
  expect(store.find({ issuerName, serial })).toHaveLength(1);
  // An empty list of types filters nothing out, so this finds as many items as a search without
  // conditions.
  expect(store.find({ type: [], provider: ['CRYPTOPRO'] })).toHaveLength(store.find().length);
  expect(store.find({ provider: ['OTHER'] })).toEqual([]);
  expect((store.getItem(ivan!) as pki.Certificate).subjectName).toContain('O=ООО "Ромашка"');
  const [list] = store.find({ type: ['CRL'] });
  expect(store.getItem(list!)).toBeInstanceOf(pki.CRL);
  expect(store.getItem({ type: 'KEY', hash: ivan!.hash })).toBeUndefined();
  expect(() => store.getItem({ type: 'CERTIFICATE', hash: '00' })).toThrow('BaseObjectCheck');
});

// The availability tests report a missing provider as false, whereas functions that must return
// something throw. Version queries use their own message, the container functions the one of the
// provider.
it('without a provider the tests answer false and the questions fail', () => {
  configureProvider(undefined);
  expect(Csp.isZode2012_256CSPAvailable()).toBe(false);
  expect(() => Csp.getCPCSPVersion()).toThrow('Unable to get CSP version');
  expect(() => Csp.enumContainers(80)).toThrow('CSP is not available');
});
