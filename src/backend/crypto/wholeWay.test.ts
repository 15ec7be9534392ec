/*
 * Follows one document through its whole life, with openssl as an independent check on most of the
 * results. One process plays two computers: `settleIn` gives each person separate provider
 * settings, and the returned `comeHere` makes those settings current again. The test has to call
 * it before it acts as a person, because the last one to settle in or act otherwise stays current.
 * The template must be added before anyone settles in, since the certificate requests are built
 * from it. The temporary folder, the test CA and `operations` are shared by both people.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it } from 'vitest';
import { configureProvider } from '../../../platform/crypto';
import { openssl, testWorld } from '../../../platform/crypto/test/openssl';
import { aProviderFolder } from '../../../platform/crypto/test/providerFolder';
import { DEFAULT_REQUESTS_DIR } from '../../constants/paths';
import type { CertificateRequestTemplate } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { CertStore } from './certStore/CertStore';
import { requestFileName } from './certStore/requestFileName';
import { addUserTemplates, readUserTemplates } from './requestTemplates';
import { aSignOrder, openOperations } from './signing.fixture';

const folder = mkdtempSync(join(tmpdir(), 'way.'));
const at = (name: string) => join(folder, name);
const world = testWorld();
let operations: Awaited<ReturnType<typeof openOperations>>;

beforeAll(async () => {
  operations = await openOperations();
});

const usage = (Name: string, DefaultValue: boolean) => ({ Name, LocalizedName: Name, DefaultValue });
/**
 * `settleIn` turns this into a request. CN has no default, so it receives the name of the person,
 * while O keeps its default. Of the usages, `cRLSign` alone is off by default and is therefore not
 * requested.
 */
const TEMPLATE: CertificateRequestTemplate = {
  FriendlyName: 'Сотрудник',
  RDN: [
    { Oid: '2.5.4.3', Name: 'CN', Length: 64, LocalizedName: 'Имя' },
    { Oid: '2.5.4.10', Name: 'O', Length: 64, LocalizedName: 'Организация', DefaultValue: 'ООО "Ёлка"' },
  ],
  Extensions: {
    KeyUsage: ['digitalSignature', 'nonRepudiation', 'keyEncipherment', 'cRLSign'].map((name) =>
      usage(name, name !== 'cRLSign'),
    ),
    ExtendedKeyUsage: [usage('1.3.6.1.5.5.7.3.4', true)],
  },
};

/** Simulates the computer of a person who trusts the test CA, and creates a key with a certificate from it. */
async function settleIn(name: string, algorithm: string) {
  const settings = aProviderFolder();
  const comeHere = () => configureProvider(settings);
  comeHere();
  const store = new CertStore();
  // Both people write to the same file names here. That works because each import is awaited
  // before the next file is written, which also lets all revocation lists go through `list.crl`.
  const importFile = async (file: string, content: Uint8Array, section: string) => {
    writeFileSync(at(file), content);
    expect(
      await store.importCertificate({ path: at(file), store: section, getBestStore: true }),
    ).toMatchObject({ success: true });
  };
  await importFile('root.cer', world.root.certificate, 'CaAndRoot');
  await importFile('issuer.cer', world.issuer.certificate, 'CaAndRoot');
  for (const list of world.revocationLists) await importFile('list.crl', list, 'CaAndRoot');

  const template = (await readUserTemplates())[0]!;
  const { KeyUsage = [], ExtendedKeyUsage = [] } = template.Extensions;
  const usages = [...KeyUsage, ...ExtendedKeyUsage].filter(({ DefaultValue }) => DefaultValue);
  const named = (oid: string) => oid.replaceAll('.', '_');
  store.certificateRequest({
    certificateRequests: Object.fromEntries(
      template.RDN.map(({ Oid, DefaultValue }) => [named(Oid), DefaultValue ?? name]),
    ),
    CRKeyParametres: {
      ...Object.fromEntries(usages.map((one) => [named(one.Name), true])),
      algorithm,
      export: true,
    },
  });
  const [listed] = store.find({ category: ['Request'] });
  const request = readFileSync(join(DEFAULT_REQUESTS_DIR, requestFileName(listed!)));
  // `-verify` checks that the request is signed with its own key. The exact subject shows that the
  // name and the default organization, with its quotes, have both arrived.
  const shown = openssl(['req', '-verify', '-noout', '-subject', '-nameopt', 'utf8'], { input: request });
  expect(shown.toString()).toBe(`subject=CN=${name}, O=ООО "Ёлка"\n`);

  // The CA sees only the request, so the private key never leaves the store. After the import, the
  // store must find the key that belongs to the certificate, which `privateKeyContainerTest`
  // confirms.
  const certificate = world.issuer.issueOn(request);
  await importFile(`${name}.cer`, certificate, 'MyAll');
  const [item] = store.find({ category: ['MY'] });
  expect(store.privateKeyContainerTest(item!).success).toBe(true);
  const exported = {
    certificate: item!,
    exportPrivateKey: true,
    password: 'Щит',
    outFilePath: at('own.pfx'),
  };
  await store.exportCertificate(exported);
  const pem = at(`${name}.pem`);
  // `-nodes` leaves the key unencrypted, so that openssl can use it later without a password. The
  // next person overwrites `own.pfx`, but the PEM file has the name of its owner and remains.
  openssl(['pkcs12', '-in', at('own.pfx'), '-passin', 'pass:Щит', '-nodes', '-out', pem]);
  return { name, comeHere, store, item: item!, certificate, pem };
}

type Person = Awaited<ReturnType<typeof settleIn>>;

const sign = ({ comeHere, store, item }: Person, filePath: string, signatureEncoding: string) => {
  comeHere();
  const signParams = { signType: 'attached', signatureEncoding, settingsCMS: {} } as const;
  return operations.signFile(aSignOrder({ certPkiObject: store.getCertificate(item), filePath, signParams }));
};

it('leads two people from a request to a contract that both have signed and only they can read', async () => {
  writeFileSync(at('templates.json'), JSON.stringify({ TEMPLATES: [TEMPLATE] }));
  await addUserTemplates(at('templates.json'));
  const masha = await settleIn('Маша Ёлкина', 'zode2012-256');
  const pyotr = await settleIn('Пётр Щукин', 'zode2012-512');

  // 16 bytes of UTF-8 repeated 5000 times make 80,000 bytes. The line ends are CR LF, and
  // `-binary` in the openssl commands keeps them from being converted.
  const contract = Buffer.from('Договор\r\n'.repeat(5000));
  writeFileSync(at('договор.pdf'), contract);
  const signature = at('договор.pdf.sig');
  // The signature is attached, so openssl prints the document that it has verified. The fixed
  // `-inform PEM` makes the second call also prove that the encoding did not change to DER.
  const isAcceptedByOpenssl = () => {
    const verify = ['cms', '-verify', '-binary', '-cades', '-inform', 'PEM', '-CAfile', world.chainFile];
    return openssl([...verify, '-in', signature]).equals(contract);
  };
  const first = await sign(masha, at('договор.pdf'), 'PEM');
  expect(first.files).toMatchObject([
    { path: signature, isFinal: true, signProps: [{ isValid: true, isDetached: false }] },
    { path: at('договор.pdf'), isOriginalFile: false },
  ]);
  expect(isAcceptedByOpenssl()).toBe(true);
  // The file keeps its encoding, whatever the second signer has chosen.
  const second = await sign(pyotr, signature, 'DER');
  // The second signature goes into the same file, so no other path is returned.
  expect(second.files.map(({ path }) => path)).toEqual([signature]);
  expect(isAcceptedByOpenssl()).toBe(true);
  // Gives a false value instead of the name if the status of a certificate is not good. One
  // comparison thus covers the names, their order from the signer up to the root, and the
  // validity.
  const chainOf = ({ certs }: { readonly certs?: readonly PkiItem[] }) =>
    certs?.map(({ subjectFriendlyName, status }) => status && subjectFriendlyName);
  const authorities = ['Выпускающий УЦ', 'Корневой УЦ'];
  // Neither person has imported the certificate of the other, yet both must see two valid signers
  // with complete chains.
  for (const { comeHere } of [masha, pyotr]) {
    comeHere();
    const signers = await operations.getSignProps(signature);
    expect(signers.map(({ isValid }) => isValid)).toEqual([true, true]);
    expect(signers.map(chainOf)).toEqual([masha, pyotr].map(({ name }) => [name, ...authorities]));
  }

  // The last algorithm name is deliberately not a real one: the file must still be encrypted so
  // that both recipients can open it.
  for (const [encryptionAlgorithm, fileEncoding] of [
    ['ZODE_28147', 'DER'],
    ['ZODE_R3412_2015_M', 'BASE-64'],
    ['ZODE_R3412_2015_K', 'DER'],
    ['unknown', 'BASE-64'],
  ] as const) {
    // The source must be kept, because each round encrypts the same signed file again and compares
    // the results with it.
    const { files } = await operations.encryptFile({
      certPkiObjects: [masha, pyotr].map(({ store, certificate }) =>
        store.x509toObject(Buffer.from(certificate).toString('base64')),
      ),
      filePath: signature,
      selectedPath: '',
      encryptParams: { encryptionAlgorithm, fileEncoding },
      deleteSourceFiles: false,
      signOperation: true,
    });
    const encrypted = files[0]!.path;
    for (const { comeHere, pem } of [masha, pyotr]) {
      comeHere();
      const opened = await operations.decryptFile(encrypted);
      expect(readFileSync(opened).equals(readFileSync(signature)), encryptionAlgorithm).toBe(true);
      expect(readFileSync(await operations.unsignFile(opened)).equals(contract)).toBe(true);
      // openssl damages longer files when it decrypts them with the newer ciphers.
      if (encryptionAlgorithm.includes('3412')) continue;
      // openssl calls the Base64 form PEM. This part runs for the first and the last pair only, as
      // the names of the other two contain "3412".
      const inform = fileEncoding === 'DER' ? 'DER' : 'PEM';
      const decrypt = ['cms', '-decrypt', '-binary', '-inform', inform, '-recip', pem, '-inkey', pem];
      expect(openssl([...decrypt, '-in', encrypted]).equals(readFileSync(signature))).toBe(true);
    }
  }
});
