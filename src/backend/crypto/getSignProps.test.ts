/*
 * Checks signatures end to end: a test signs a temporary file with real operations against a test
 * authority, then alters the signature, document, clock or trust settings and compares the
 * verdict. The world, the operations and the local stamp and OCSP services are set up once, while
 * the folder and the installed certificates start afresh before each test. Most paths run from
 * aFile through sign to check, which yields one entry per signer. Several tests take the signed
 * structure apart with readSignedData and rebuild it with encodeSignedData, because such
 * signatures cannot be made by signing. The last group does the same for XML signatures, which are
 * built as text.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { encode } from 'iconv-lite';
import { cms, type pki } from '../../../platform/crypto';
import { constructedContextTag } from '../../../platform/crypto/asn1/ber';
import { der, derOid, derSequence } from '../../../platform/crypto/asn1/der';
import { encodeAttribute } from '../../../platform/crypto/cms/evidence';
import { encodeSignedData, readSignedData } from '../../../platform/crypto/cms/signedData';
import { AttributeOid, withUnsigned } from '../../../platform/crypto/cms/signerInfo';
import {
  forgedWorld,
  openssl,
  PERSON,
  serveWorld,
  STAMP_SERVICE,
  TestAuthority,
  testWorld,
  type Holder,
  type TestWorld,
} from '../../../platform/crypto/test/openssl';
import { provider } from '../../../platform/crypto/provider/provider';
import { installHolder } from '../../../platform/crypto/test/providerFolder';
import { buildOcspRequest, parseOcspResponse } from '../../../platform/crypto/trust/ocsp';
import { parseCertificate } from '../../../platform/crypto/x509/certificate';
import { closeServers, serve } from '../../../platform/http/test/servers';
import { enclose, signXml, x509 } from '../../../platform/documents/test/signXml';
import type { SignParams, TimestampSettings } from '../../types/processing';
import { findChangedFiles } from '../files';
import { setCadesOrTSPParams } from './setCadesOrTSPParams';
import { aSignOrder, openOperations, trustOnly } from './signing.fixture';

let world: TestWorld;
let operations: Awaited<ReturnType<typeof openOperations>>;
let services: Awaited<ReturnType<typeof serveWorld>>;
let folder: string;
/**
 * Keeps the certificate that installHolder returned, so a holder who signs twice in one test is
 * installed once. It is cleared before each test together with the renewed trust, otherwise sign
 * would skip the installation.
 */
const installed = new Map<Holder, pki.Certificate>();

beforeAll(async () => {
  world = testWorld();
  operations = await openOperations();
  services = await serveWorld(world);
});
afterAll(() => services.close());
afterAll(closeServers);
// The fresh folder matters because results are numbered when a name is taken and documents are
// searched for beside their signature. Files left by another test would change both.
beforeEach(() => {
  trustOnly(world);
  installed.clear();
  folder = mkdtempSync(join(tmpdir(), 'checking.'));
});

/**
 * Overwrites a file of the same name, which some tests use to put another document in place of the
 * signed one. The default content matters too: the test that changes one byte looks for «миллион»
 * in it.
 */
const aFile = (name: string, content: string | Uint8Array = 'Договор на миллион') => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};

/**
 * The default path is evaluated on each call, so «договор.pdf» is written anew unless the caller
 * passes a file. Fields in params replace the defaults, for example the attached type. If the path
 * is itself an attached signature, the new signer is added to it. The returned entry holds the
 * path and the signProps of the result.
 */
async function sign(holder: Holder, params: Partial<SignParams> = {}, filePath = aFile('договор.pdf')) {
  const certPkiObject = installed.get(holder) ?? installHolder(holder);
  installed.set(holder, certPkiObject);
  const signParams = { signType: 'attached', settingsCMS: {}, ...params } as const;
  const { files } = await operations.signFile(aSignOrder({ certPkiObject, filePath, signParams }));
  return files[0]!;
}

/**
 * The key works and the issuer is the usual one, but the certificate permits key encipherment
 * alone. So the signature itself verifies and the verdict must fail on the certificate.
 */
const encryptionOnly = () =>
  world.issuer.issue({ subject: '/CN=Шифрование', extensions: ['keyUsage = keyEncipherment'] });

/**
 * Has to be a function, because services is filled in beforeAll, after the test tables have been
 * built.
 */
const settings = (): TimestampSettings => ({ TSP: services.stampUrl, OCSP: services.ocspUrl });
const check = (path: string, originalFile?: string) => operations.getSignProps(path, '', originalFile);

// The columns are the standard, the expected cadesType, the types of the stamps in their order and
// the summary of the OCSP evidence. The CMS row reaches cadesType 2 without a CAdES standard,
// because it also gets a stamp on the signature.
it.each([
  ['CMS', 2, [1, 2], {}],
  ['CAdES-T', 2, [2], {}],
  ['CAdES-XLT1', 1, [2, 4], { SRStatus: true, signStatus: true, certStatus: true }],
  ['CAdES-A', 3, [2, 4, 8], { SRStatus: true, signStatus: true, certStatus: true }],
])(
  'describes a %s signature with its stamps and evidence',
  async (signatureStandard, cadesType, types, ocsp) => {
    // These settings are the same in each row, yet a stamp of type 1, the one on the data, is
    // expected for CMS alone. So the CAdES rows also prove that timestampOnData from the CMS
    // settings has no effect on them.
    const settingsCMS = { ...settings(), timestampOnData: true, timestampOnSign: true };
    const file = await sign(world.ivan, { signatureStandard, settingsCMS, settingsCAdES: settings() });
    const [signer] = file.signProps!;
    expect(signer).toMatchObject({ isValid: true, isCades: true, cadesType, ocsp });
    const { TSACertificate } = signer!.timestamps![0]!;
    expect(TSACertificate).toMatchObject({ subjectFriendlyName: 'Служба штампов времени', status: true });
    expect(signer!.timestamps).toMatchObject(
      types.map((Type) => ({ Type, StampIsValid: true, TSACertIsValid: true })),
    );
  },
);

// The stamp service belongs to an authority of its own, whose certificate is put into the CA store
// so that the chain can be built. Its server is closed before the check, so its revocation list
// can't be fetched any more. The signature must then count as unproven, with a reason that names
// the stamp service and not the signer.
it('calls a stamped signature neither valid nor expired while nobody can vouch for the stamp', async () => {
  const authority = new TestAuthority({ subject: '/CN=УЦ штампов' }, world.root);
  const stampService = authority.issue({ subject: '/CN=Штампы', extensions: STAMP_SERVICE });
  const others = await serveWorld({ ...world, stampService });
  const object = parseCertificate(authority.certificate);
  provider().stores.add('CA', { type: 'CERTIFICATE', object });
  const settingsCAdES = { TSP: others.stampUrl };
  const { path } = await sign(world.ivan, { signatureStandard: 'CAdES-T', settingsCAdES });
  await others.close();
  // Moves the clock 3 * 365 = 1095 days ahead. Date alone is faked, so timers and network requests
  // go on working while the check runs.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 365 * 86_400_000 });
  try {
    const reason = expect.stringContaining('сертификат службы штампов времени: нужен список') as string;
    const signer = { isValid: false, isValidSign: true, reason, certs: [{ isUnproven: true }, {}, {}] };
    expect(await check(path)).toMatchObject([signer]);
  } finally {
    vi.useRealTimers();
  }
});

// Removes the OCSP evidence from a finished CAdES-A signature. The signer's own signature does not
// cover unsigned attributes, so it survives the change. The level must stay at 3 and the verdict
// valid, while the OCSP summary becomes empty.
it('judges a long-term signature by revocation lists when it carries no OCSP response', async () => {
  const signed = await sign(world.ivan, { signatureStandard: 'CAdES-A', settingsCAdES: settings() });
  const read = readSignedData(signed.path);
  const [signer] = read.signers;
  const isKept = ({ oid }: { readonly oid: string }) => oid !== AttributeOid.revocationValues;
  const unsignedAttributes = signer!.unsignedAttributes.filter(isKept);
  const signers = [withUnsigned({ ...signer!, unsignedAttributes })];
  const path = aFile('lists.sig', encodeSignedData({ ...read, signers }, 'DER'));
  expect(await check(path)).toMatchObject([{ isValid: true, cadesType: 3, ocsp: {} }]);
});

// Anyone can append unsigned attributes without the signer's key. Here three known ones get an
// empty OCTET STRING, which is none of the structures they should hold. If reading them threw an
// error or counted against the signer, a stranger could make a good signature look bad.
it('lets nothing unreadable spoil a verdict that anybody can add to a signature', async () => {
  const read = readSignedData((await sign(world.ivan)).path);
  const { signatureTimeStamp, certificateValues, revocationValues } = AttributeOid;
  const added = [signatureTimeStamp, certificateValues, revocationValues].map((oid) =>
    encodeAttribute(oid, Buffer.from('0400', 'hex')),
  );
  const signers = [withUnsigned(read.signers[0]!, ...added)];
  const path = aFile('added.sig', encodeSignedData({ ...read, signers }, 'DER'));
  expect(await check(path)).toMatchObject([{ isValid: true }]);
});

// Swaps the OCSP answer inside a signature twice: first for one from a forged authority, then for
// a genuine one that reports a revocation after the signing. Neither may overturn the verdict, but
// both must show up as SRStatus false.
it('heeds an OCSP answer in a signature only when it is genuine and of its time', async () => {
  const holder = world.issuer.issue({ subject: '/CN=Анна' });
  const signed = await sign(holder, { signatureStandard: 'CAdES-XLT1', settingsCAdES: settings() });
  const read = readSignedData(signed.path);
  const [signer] = read.signers;
  const checkWith = ({ issuer, ocspResponder }: TestWorld) => {
    const [certificate, itsIssuer] = [holder, issuer].map((one) => parseCertificate(one.certificate));
    const request = buildOcspRequest({ certificate: certificate!, issuer: itsIssuer! });
    const { answer } = parseOcspResponse(issuer.answerOcsp(request, ocspResponder));
    // Revocation values are a sequence with optional tagged fields, in which tag 1 holds the list
    // of OCSP responses. The inner sequence is that list, here with a single answer.
    const values = derSequence(der(constructedContextTag(1), derSequence(answer!.der)));
    const isKept = ({ oid }: { readonly oid: string }) => oid !== AttributeOid.revocationValues;
    const unsignedAttributes = signer!.unsignedAttributes.filter(isKept);
    const changed = withUnsigned(
      { ...signer!, unsignedAttributes },
      encodeAttribute(AttributeOid.revocationValues, values),
    );
    return check(aFile('answer.sig', encodeSignedData({ ...read, signers: [changed] }, 'DER')));
  };
  const isSpokenAgainst = { isValid: true, ocsp: { SRStatus: false } };
  expect(await checkWith(forgedWorld())).toMatchObject([isSpokenAgainst]);
  // OCSP times have a resolution of one second. After 1.1 seconds the revocation falls into a
  // later second than the signature and its stamps; without the pause both could carry the same
  // time, and the order would be open.
  await setTimeout(1100);
  world.issuer.revoke(holder, 'cessationOfOperation');
  expect(await checkWith(world)).toMatchObject([isSpokenAgainst]);
});

// Covers two unknown algorithms, a digest and a key algorithm. Both must lead to isOtherParams,
// which says that the signature could not be judged, rather than to the claim that it is broken.
it('calls no signature broken whose algorithm is unknown', async () => {
  const { certificateFile, keyFile } = world.rsa;
  const sign = (hash: string) => {
    const signer = ['-signer', certificateFile, '-inkey', keyFile, '-md', hash];
    const input = Buffer.from('Договор');
    return openssl(['cms', '-sign', '-binary', '-nodetach', '-outform', 'DER', ...signer], { input });
  };
  const foreign = sign('sha256');
  const keyOid = derOid('1.2.840.113549.1.1.1');
  // Flips one bit in the last byte of the key algorithm's identifier, so the final 1 becomes 0x41,
  // that is 65. The length stays the same and the DER structure remains readable. The last
  // occurrence is taken because the signer's data follow the certificates, whose own key
  // identifier must stay intact.
  foreign[foreign.lastIndexOf(keyOid) + keyOid.length - 1]! ^= 0x40;
  for (const file of [sign('sha3-256'), foreign]) {
    expect(await check(aFile('a.sig', file))).toMatchObject([
      { isValid: false, isOtherParams: true, reason: expect.stringContaining('не поддерживается') as string },
    ]);
  }
  // Without the root certificate there is a definite problem with the chain. It must take
  // precedence over the unknown algorithm, so the reason changes and isOtherParams disappears. The
  // root is put back below, since the next check needs it.
  const trusted = provider().stores;
  const object = parseCertificate(world.root.certificate);
  trusted.remove('ROOT', { type: 'CERTIFICATE', object });
  const [untrusted] = await check(aFile('a.sig', foreign));
  expect(untrusted).toMatchObject({ isValid: false, reason: expect.stringMatching('^Нет') as string });
  expect(untrusted).not.toHaveProperty('isOtherParams');
  trusted.add('ROOT', { type: 'CERTIFICATE', object });
  // Both letters take two bytes in UTF-8, so the text changes while all lengths in the structure
  // still fit. The digest is SHA-256 and can be compared even though the key algorithm is unknown,
  // so the verdict is a definite change.
  foreign.write('д', foreign.indexOf('Договор'));
  const [changed] = await check(aFile('a.sig', foreign));
  expect(changed).toMatchObject({
    isValid: false,
    reason: 'Документ изменён после подписания или заменён другим',
  });
  expect(changed).not.toHaveProperty('isOtherParams');
});

// The second signer comes from a forged world, so his signature is mathematically right but his
// issuer's certificate does not fit. His failure must not affect the first signer, whose entry
// stays valid and keeps its place.
it('gives each signer a verdict of his own, whoever of them is unknown', async () => {
  const stranger = forgedWorld().ivan;
  const { path } = await sign(world.ivan);
  await sign(stranger, {}, path);
  expect(await check(path)).toMatchObject([
    { isValid: true },
    {
      isValid: false,
      isValidSign: true,
      reason: expect.stringMatching(/^Нужен другой сертификат издателя «.+»/),
    },
  ]);

  // With the certificates taken out of the signature, signers can be found only among the
  // installed ones. Ivan is installed again after the trust settings are renewed, the stranger is
  // not. The stranger therefore has an empty chain, and the reason must tell the user which
  // certificate to import.
  const bare = { ...readSignedData(path), certificateField: new Uint8Array() };
  trustOnly(world);
  installHolder(world.ivan);
  expect(await check(aFile('b.sig', encodeSignedData(bare, 'DER')))).toMatchObject([
    { isValid: true },
    {
      isValid: false,
      isOtherParams: true,
      certs: [],
      reason: expect.stringMatching(/импортируйте сертификат № \w+, который выдал «/) as string,
    },
  ]);
});

it('waits for the authorities of several signers together', async () => {
  // The server sends each CRL only after both were requested.
  const held: ServerResponse[] = [];
  // push returns the new length: at 1 the response is left open, at 2 both are answered with the
  // same list. A check that waited for one authority before asking the next would hang on the
  // first request until the test times out.
  const address = await serve((_, response) => {
    if (held.push(response) === 2) for (const one of held) one.end(world.revocationLists[0]);
  });
  // Gives each signer a certificate with a list address of its own, ending in /a or /b. With a
  // shared address one request could serve both, and the server would never see the second one it
  // waits for.
  const signers = ['a', 'b'].flatMap((name) => {
    const list = `crlDistributionPoints = URI:${address}/${name}`;
    const { certificateFile, keyFile } = world.issuer.issue({
      subject: `/CN=${name}`,
      extensions: [...PERSON, list],
    });
    return ['-signer', certificateFile, '-inkey', keyFile];
  });
  const path = join(folder, 'two.sig');
  const form = ['-binary', '-nodetach', '-outform', 'DER'];
  openssl(['cms', '-sign', ...form, '-in', aFile('договор.pdf'), ...signers, '-out', path]);
  const found = await check(path);
  expect(found.map(({ isValid, isPreliminary }) => [isValid, isPreliminary])).toEqual(
    Array(2).fill([true, undefined]),
  );
});

// Inspects the parameters without any network: setCadesOrTSPParams writes them into signParams.
// The port is appended to the proxy address, giving «proxy:3128», and ProxyAuthType becomes 1 when
// a password is set, while a login alone leaves it at 0. For CAdES-BES nothing is set at all, even
// though the profile names a stamp service.
it('reaches the services as the profile says', () => {
  const paramsOf = (signatureStandard: string, settingsCAdES: TimestampSettings) => {
    const signedData = new cms.SignedData();
    setCadesOrTSPParams(signedData, { signatureStandard, settingsCMS: {}, settingsCAdES });
    return signedData.signParams as cms.CadesParams | undefined;
  };
  const proxy = { TSP: 'http://stamps', useProxy: true, proxyAdress: 'proxy', proxyLogin: 'ivan' };
  const { connSettings, ocspSettings } = paramsOf('CAdES-XLT1', { ...proxy, OCSP: 'http://ocsp' })!;
  expect(connSettings).toMatchObject({ ProxyAddress: 'proxy', ProxyUserName: 'ivan', ProxyAuthType: 0 });
  expect(ocspSettings).toMatchObject({ Address: 'http://ocsp', ProxyAddress: '' });
  const withPort = paramsOf('CAdES-T', { ...proxy, proxyPort: '3128', proxyPassword: 'x' })!;
  expect(withPort.connSettings).toMatchObject({ ProxyAddress: 'proxy:3128', ProxyAuthType: 1 });
  expect(paramsOf('CAdES-BES', proxy)).toBeUndefined();
});

describe('the document of a detached signature', () => {
  const signType = 'detached';

  // Follows one document through numbered signatures, namesakes, a move and a change. A document
  // whose name fits the signature exactly is reported even if it doesn't match; one whose name
  // differs by a number is accepted only when the signature proves it.
  it('is found beside it, also when the signature has a number', async () => {
    const document = aFile('договор.v2.pdf');
    const first = (await sign(world.ivan, { signType }, document)).path;
    const second = (await sign(world.ivan, { signType }, document)).path;
    expect(second).toBe(join(folder, 'договор(1).v2.pdf.sig'));
    const found = { isValid: true, originalFile: document };
    expect(await check(second)).toMatchObject([found]);
    // This other document would seem to be signed, because its name matches the signature.
    const namesake = aFile('договор(1).v2.pdf', 'Другой договор');
    expect(await check(second)).toMatchObject([
      {
        ...{ isValid: false, isValidSign: false, isOtherParams: true, originalFile: namesake },
        reason: 'Подпись сделана для документа «договор.v2.pdf», а не для «договор(1).v2.pdf»',
      },
    ]);
    // Number 1 is free again, but the document «договор(1).v2.pdf» still exists, and a signature
    // with that number would seem to belong to it. So signing skips to number 2.
    rmSync(second);
    const third = (await sign(world.ivan, { signType }, document)).path;
    expect(third).toBe(join(folder, 'договор(2).v2.pdf.sig'));
    expect(await check(third)).toMatchObject([found]);
    // The document may get another number when it is copied to a folder where its name is taken.
    const moved = join(folder, 'договор(3).v2.pdf');
    renameSync(document, moved);
    aFile('договор.v2.pdf', 'Прошлогодний договор');
    expect(await check(third)).toMatchObject([{ isValid: true, originalFile: moved }]);
    // Moves the signed document back over last year's one and then changes its text, so no file
    // here matches the signatures any more. The first signature names this document exactly and
    // reports a change. The third has number 2, for which there is no document, so it reports that
    // its document is missing.
    renameSync(moved, document);
    writeFileSync(document, 'Договор на два миллиона');
    const [changed] = await check(first);
    expect(changed).toMatchObject({
      ...{ isValid: false, originalFile: document },
      reason: 'Документ изменён после подписания или заменён другим',
    });
    expect(changed).not.toHaveProperty('isOtherParams');
    const [lost] = await check(third);
    expect(lost).toMatchObject({ isDetached: true, isValidSign: false });
    expect(lost).not.toHaveProperty('originalFile');
  });

  // The two signers signed different texts under one file name. The copy «акт(1).pdf» holds the
  // new text and fits the second signer, which must not turn the first signer's result into «made
  // for another document»: for him the document has changed.
  it('is changed for who has signed its former text, though a copy of the new one lies there', async () => {
    const document = aFile('акт.pdf');
    const before = readSignedData((await sign(world.ivan, { signType }, document)).path);
    writeFileSync(document, 'Другой акт');
    const after = readSignedData(
      (await sign(world.issuer.issue({ subject: '/CN=Мария' }), { signType }, document)).path,
    );
    aFile('акт(1).pdf', 'Другой акт');
    const signers = [...before.signers, ...after.signers];
    // The merged signature carries no certificates. Both signers can still be found, because sign
    // has installed their certificates in this test.
    const certificateField = new Uint8Array();
    const both = aFile('акт.pdf.sig', encodeSignedData({ ...before, certificateField, signers }, 'DER'));
    const found = await check(both);
    expect(found).toMatchObject([{ isValidSign: false }, { isValidSign: true }]);
    expect(found[0]).not.toHaveProperty('isOtherParams');
  });

  // These names don't follow the numbering that signing uses, so the name is merely a hint. Once
  // the text differs, nothing proves the link, and the file must not be shown as the original.
  it.each(['Протокол.pdf (1).sig', 'Протокол.pdf(1).sig', 'Протокол.pdf.sig (1)'])(
    'is found beside %s, as browsers call it, once the signature proves it',
    async (name) => {
      const document = aFile('Протокол.pdf');
      const { path } = await sign(world.ivan, { signType }, document);
      const downloaded = join(folder, name);
      renameSync(path, downloaded);
      expect(await check(downloaded)).toMatchObject([{ isValid: true, originalFile: document }]);
      writeFileSync(document, 'Другой протокол');
      expect((await check(downloaded))[0]).not.toHaveProperty('originalFile');
    },
  );

  it('is found under the name that a browser gives to a second download', async () => {
    const document = aFile('Договор.pdf');
    const { path } = await sign(world.ivan, { signType }, document);
    const downloaded = join(folder, 'Договор (1).pdf');
    renameSync(document, downloaded);
    aFile('Договор.pdf', 'Черновик');
    expect(await check(path)).toMatchObject([
      {
        ...{ isValid: false, isOtherParams: true },
        reason: 'Подпись сделана для документа «Договор (1).pdf», а не для «Договор.pdf»',
      },
    ]);
    // As long as the signature was called «Договор.pdf.sig», the draft was its exact namesake and
    // was reported as the wrong document. With a number in the name there is no exact namesake, so
    // the file that the signature proves is taken.
    const second = join(folder, 'Договор.pdf (1).sig');
    renameSync(path, second);
    expect(await check(second)).toMatchObject([{ isValid: true, originalFile: downloaded }]);
  });

  // «й» and «ё» are one character each in NFC and two in NFD, so the names look alike but differ
  // in bytes. The first file is removed before the second is written, because a file system that
  // treats both names as equal would otherwise lose the new one.
  it('is found under a name that a Mac writes with other bytes, once the signature proves it', async () => {
    const name = 'Мой счёт.pdf'.normalize('NFC');
    const { path } = await sign(world.ivan, { signType }, aFile(name));
    rmSync(join(folder, name));
    const found = aFile(name.normalize('NFD'));
    expect(await check(path)).toMatchObject([{ isValid: true, originalFile: found }]);
    writeFileSync(found, 'Другой договор');
    expect((await check(path))[0]).not.toHaveProperty('originalFile');
  });

  it('is missed when it is not there, and can be shown', async () => {
    const document = aFile('один(1).pdf');
    const { path } = await sign(
      world.ivan,
      { signType, settingsCMS: { ...settings(), timestampOnData: true } },
      document,
    );
    const elsewhere = join(mkdtempSync(join(folder, 'x')), 'a');
    renameSync(document, elsewhere);
    aFile('один.pdf', 'Не тот');
    const [signer] = await check(path);
    expect(signer).toMatchObject({ isDetached: true, isValidSign: false, isCertChainValid: true });
    // The absence of isValid is the point: without the document there is no verdict yet, which
    // differs from false. The certificate chain can be judged anyway.
    for (const field of ['isValid', 'verifyingTime', 'originalFile'])
      expect(signer).not.toHaveProperty(field);
    const among = (...others: string[]) => operations.getSignProps(path, '', undefined, { others });
    // The signature fits the second file, but the window would show the first one as signed.
    expect((await among(join(folder, 'один.pdf'), elsewhere))[0]).not.toHaveProperty('originalFile');
    // The first path doesn't exist, so no wrong document could be shown as signed. The next one,
    // which the signature fits, may then be taken although its name is just «a».
    expect(await among(join(folder, 'нет.pdf'), elsewhere)).toMatchObject([{ originalFile: elsewhere }]);
    const downloaded = join(folder, 'один.pdf (1).sig');
    copyFileSync(path, downloaded);
    // Both pairs belong together by name, the second in the way browsers number downloads. A
    // changed document is then reported as broken instead of missing. Each lies in a folder of its
    // own, so it can be found only through the list of others.
    for (const [signature, name] of [
      [path, 'один(1).pdf'],
      [downloaded, 'один (1).pdf'],
    ] as const) {
      const changed = join(mkdtempSync(join(folder, 'x')), name);
      writeFileSync(changed, 'Другой договор');
      const [broken] = await operations.getSignProps(signature, '', undefined, { others: [changed] });
      expect(broken).toMatchObject({ isValid: false, originalFile: changed });
      expect(broken).not.toHaveProperty('isOtherParams');
    }
    expect(await check(path, elsewhere)).toMatchObject([
      { isValid: true, originalFile: elsewhere, timestamps: [{ Type: 1, StampIsValid: true }] },
    ]);
  });
});

describe('a document that takes the place of the one that was checked is found out', () => {
  const MINUTES = 60_000;
  const replace = (path: string) => writeFileSync(path, 'Договор на 9 000 000');
  // Each row gives how far the clock runs ahead during the check, and how the document is then
  // replaced. Comparing a file's time with the time of the check would miss these cases: the new
  // file seems older than the check, by 10 minutes, by 10 hours, or since 1970. The texts have
  // equal length, so the size doesn't reveal the swap either.
  it.each<[string, number, (path: string) => void]>([
    ['although the clock of its server is behind', 10 * MINUTES, replace],
    [
      "although the computer's clock was set back meanwhile",
      600 * MINUTES,
      (path) => {
        vi.useRealTimers();
        replace(path);
      },
    ],
    [
      'although it is older, since its folder was put there',
      0,
      (path) => {
        // Renaming a folder leaves the times of the files inside untouched. So the other document
        // arrives with its old modification time, which utimesSync has set to one second after the
        // start of 1970.
        renameSync(dirname(path), `${dirname(path)} прежняя`);
        renameSync(`${dirname(path)} другая`, dirname(path));
      },
    ],
  ])('%s', async (_, aheadMs, putAnother) => {
    const [folderOfDocument, other] = ['папка', 'папка другая'].map((name) => join(folder, name));
    for (const path of [folderOfDocument!, other!]) mkdirSync(path);
    const document = join(folderOfDocument!, 'договор.pdf');
    writeFileSync(join(other!, 'договор.pdf'), 'Договор на 9 000 000');
    utimesSync(join(other!, 'договор.pdf'), 1, 1);
    writeFileSync(document, 'Договор на 1 000 000');
    const { path } = await sign(world.ivan, { signType: 'detached' }, document);
    const signature = join(folder, 'договор.sig');
    // The signature is moved out of the folder, since the third case swaps that whole folder and
    // would take the signature with it. The check therefore gets the document's path explicitly.
    renameSync(path, signature);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + aheadMs });
    try {
      const [signer] = await check(signature, document);
      expect(signer).toMatchObject({ isValid: true });
      expect(await findChangedFiles(signer!.checkedFiles!)).toEqual([]);
      putAnother(document);
      expect(await findChangedFiles(signer!.checkedFiles!)).toEqual([document]);
    } finally {
      vi.useRealTimers();
    }
  });
});

it('is due to be checked again when its document was being saved meanwhile', async () => {
  // 20 MB make reading last long enough for the timer to append to the file meanwhile. The timer
  // stops as soon as the check settles, so the document is at rest when findChangedFiles runs. It
  // must still be reported, otherwise the verdict on a half-saved file would stand.
  const document = aFile('договор.pdf', Buffer.alloc(20_000_000));
  const { path } = await sign(world.ivan, { signType: 'detached' }, document);
  const saving = setInterval(() => appendFileSync(document, 'и'), 1);
  const [signer] = await check(path).finally(() => clearInterval(saving));
  expect(signer).toMatchObject({ isValid: false, originalFile: document });
  expect(await findChangedFiles(signer!.checkedFiles!)).toEqual([document]);
});

it('speaks of no file beside it when the document is in the signature', async () => {
  const { path } = await sign(world.ivan, {}, aFile('привет.txt', 'Привет'));
  const { size, mtime, ctime } = statSync(path);
  // The second file is offered as the original, but an attached signature carries its own
  // document. It must appear neither as originalFile nor among the checked files, or the window
  // could show a text that nobody signed.
  const [signer] = await check(path, aFile('forged.txt', 'Отдать всё'));
  expect(signer).toMatchObject({ isValid: true, isDetached: false });
  // If the signature file changes later, it has to be checked again.
  expect(signer!.checkedFiles).toEqual([{ path, size, mtime, ctime }]);
  expect(signer).not.toHaveProperty('originalFile');
});

describe('a signature is not shown as valid', () => {
  it('when one byte of its document changes', async () => {
    const { path } = await sign(world.ivan);
    const bytes = readFileSync(path);
    // Flips the lowest bit of one byte, 0xD0 to 0xD1, inside the enclosed text. The length stays
    // the same, so the structure can still be read and only the digest fails, while the
    // certificate chain remains valid.
    bytes[bytes.indexOf('миллион')]! ^= 1;
    expect(await check(aFile('b.sig', bytes))).toMatchObject([
      {
        isValid: false,
        isValidSign: false,
        isCertChainValid: true,
        reason: 'Документ изменён после подписания или заменён другим',
      },
    ]);
  });

  it.each(['revoked', 'expired', 'for encryption only'] as const)(
    'when its certificate is %s',
    async (who) => {
      const holder = who === 'for encryption only' ? encryptionOnly() : world[who];
      const [signer] = (await sign(holder)).signProps!;
      // The chain starts with the signer's certificate, followed by its issuers. The signer's
      // reason must be the one of his own certificate, since the two issuers are in order.
      const { reason } = signer!.certs![0]!;
      expect(signer).toMatchObject({ isValid: false, isValidSign: true, isCertChainValid: false, reason });
      expect(signer!.certs!.map(({ status }) => status)).toEqual([false, true, true]);
    },
  );

  it('when a home-made authority says that its home-made certificate is good', async () => {
    const homeMade = forgedWorld();
    const own = await serveWorld(homeMade);
    trustOnly(homeMade);
    const settingsCAdES = { TSP: own.stampUrl, OCSP: own.ocspUrl };
    const { path, signProps } = await sign(homeMade.ivan, { signatureStandard: 'CAdES-A', settingsCAdES });
    await own.close();
    // Proves that the signature is complete and valid under its own root. The refusal after the
    // trust settings change can then come only from the missing trust, not from a defect in the
    // signature or its evidence.
    expect(signProps).toMatchObject([{ isValid: true }]);
    trustOnly(world);
    const [signer] = await check(path);
    expect(signer).toMatchObject({ isValid: false, isValidSign: true, isCertChainValid: false });
    expect(signer!.certs!.map(({ status }) => status)).toEqual([false, false, false]);
    expect(signer!.timestamps!.map(({ TSACertIsValid }) => TSACertIsValid)).toEqual([false, false, false]);
  });

  it('with stamps and evidence of another signature', async () => {
    const standard = { signatureStandard: 'CAdES-XLT1', settingsCAdES: settings() };
    const rich = readSignedData((await sign(world.ivan, standard)).path);
    const poor = readSignedData((await sign(world.expired)).path);
    // Copies the raw unsigned attributes of one signature into another. The stamps cover the
    // signature value of their first owner, so both must fail here, and the OCSP evidence must not
    // count either.
    const stolen = rich.signers[0]!.unsignedAttributes.map(({ raw }) => raw);
    const signers = [withUnsigned(poor.signers[0]!, ...stolen)];
    const path = aFile('stolen.sig', encodeSignedData({ ...poor, signers }, 'DER'));
    const [signer] = await check(path);
    expect(signer).toMatchObject({ isValid: false, isValidSign: true, ocsp: {} });
    expect(signer!.timestamps!.map(({ StampIsValid }) => StampIsValid)).toEqual([false, false]);
  });

  it('when nobody has signed', async () => {
    const path = join(folder, 'certificates.p7s');
    const files = ['-certfile', world.ivan.certificateFile, '-out', path];
    // Makes a well-formed container that holds a certificate but no signer. That is a regular
    // result, isNotSigned, whereas the unreadable or empty content below has to be rejected with
    // an error.
    openssl(['crl2pkcs7', '-nocrl', '-outform', 'DER', ...files]);
    expect(await check(path)).toEqual([{ isNotSigned: true }]);
    const text = expect.stringContaining('В файле нет подписи, или она повреждена') as string;
    for (const content of ['Договор', '']) {
      const error = { title: 'Не удалось открыть файл a.sig', text };
      await expect(check(aFile('a.sig', content))).rejects.toMatchObject(error);
    }
    // Reading from a pipe would never end.
    for (const name of ['труба.sig', 'труба.xml']) {
      execFileSync('mkfifo', [join(folder, name)]);
      await expect(check(join(folder, name))).rejects.toMatchObject({
        text: expect.stringContaining('Это не файл') as string,
      });
    }
  });
});

describe('an XML document', () => {
  const text = '<?xml version="1.0" encoding="windows-1251"?><Договор><Цена>100</Цена></Договор>';
  // The text is encoded as its XML declaration says, both for signing and when checkXml writes the
  // file.
  const signed = (keyInfo?: string, signer: Holder = world.ivan) =>
    enclose(text, signXml(encode(text, 'win1251'), signer, { keyInfo }));
  const checkXml = async (xml: string) => (await check(aFile('договор.XML', encode(xml, 'win1251'))))[0]!;

  it('shows the person whose key signed', async () => {
    // The first certificate in the key information belongs to somebody else. The signer has to be
    // chosen by the key that verifies the signature, not by position, otherwise the revoked person
    // would be shown.
    const signer = await checkXml(signed(x509(world.revoked) + x509(world.ivan)));
    const verifyingTime = expect.any(Number) as number;
    expect(signer).toMatchObject({
      signFormat: 'XMLDsig',
      isValid: true,
      isValidSign: true,
      verifyingTime,
    });
    expect(signer.certs!.map(({ subjectFriendlyName }) => subjectFriendlyName)).toEqual([
      'Иванов Иван',
      'Выпускающий УЦ',
      'Корневой УЦ',
    ]);
    const changed = await checkXml(signed().replace('100', '900'));
    expect(changed).toMatchObject({ isValid: false, isValidSign: false, serialNumber: signer.serialNumber });
    for (const holder of [world.revoked, encryptionOnly()]) {
      expect(await checkXml(signed(undefined, holder))).toMatchObject({ isValid: false, isValidSign: true });
    }
    expect(await checkXml(text)).toEqual({ isNotSigned: true });
  });

  it('gets the same verdicts when it is large, and is read aside', async () => {
    // Each line has 18 characters, one byte each in this encoding, so the document grows to about
    // 540 000 bytes. The replacement further down alters just the first line, which must be enough
    // to break the signature.
    const large = text.replace('100', '<Строка>1</Строка>'.repeat(30_000));
    const xml = enclose(large, signXml(encode(large, 'win1251'), world.ivan, { keyInfo: x509(world.ivan) }));
    expect(await checkXml(xml)).toMatchObject({ isValid: true });
    expect(await checkXml(xml.replace('>1<', '>2<'))).toMatchObject({ isValid: false, isValidSign: false });
  });

  it('has a verdict for each of several signatures', async () => {
    const [first, second] = [world.ivan, world.revoked].map((signer) =>
      signXml(encode(text, 'win1251'), signer, { withoutAll: true }),
    );
    const checkBoth = (other: string) =>
      check(aFile('оба.xml', encode(enclose(text, first! + other), 'win1251')));
    const reason = (words: string) => expect.stringContaining(words) as string;
    expect(await checkBoth(second!)).toMatchObject([
      { isValid: true },
      { isValid: false, isValidSign: true, reason: reason('отозван') },
    ]);
    // Alone in a document, such a reference makes the whole check fail with an error, as the last
    // test shows. Beside another signature it becomes a verdict of its own, so the good one can
    // still be shown.
    expect(await checkBoth(second!.replace('URI=""', 'URI="http://x"'))).toMatchObject([
      { isValid: true },
      { isValid: false, isOtherParams: true, reason: reason('Ссылка подписи не поддерживается') },
    ]);

    const unnamed = second!.replace(/<ds:X509Data>.*<.ds:X509Data>/, '<ds:KeyName>Анна</ds:KeyName>');
    expect(await checkBoth(unnamed)).toMatchObject([
      { isValid: true },
      { isValid: false, isOtherParams: true, reason: reason('кто подписал') },
    ]);

    const part = { id: 'a', xml: '<Цена Id="a">100</Цена>' };
    const [ivan, anna] = [world.ivan, world.anna512].map((signer, index) =>
      signXml('', signer, { parts: [part], size: index === 0 ? 256 : 512 }),
    );
    // Replaces the first character of the signature value with another one from the Base64
    // alphabet. The value can still be decoded and is certain to differ, so the signature is wrong
    // rather than unreadable.
    const broken = anna!.replace(/(?<=<ds:SignatureValue>)./, (first) => (first === '/' ? '+' : '/'));
    const ofAnna = `<Покупатель>${anna!}</Покупатель>`;
    const unsigned = '<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#"/>';
    // Two verdicts are expected in each row, in document order. The empty ds:Signature element
    // adds none, and the elements called Signature and CounterSignature without the namespace are
    // mere wrappers.
    for (const [signatures, verdicts] of [
      [`${ivan!}${anna!}`, [true, true]],
      [`${unsigned}<Продавец>${ivan!}</Продавец>${ofAnna}`, [true, true]],
      [`<Продавец>${ivan!}</Продавец><Покупатель>${broken}</Покупатель>`, [true, false]],
      [`<Signature>${ivan!}</Signature><CounterSignature>${broken}</CounterSignature>`, [true, false]],
      [`<Продавец>${ivan!.replace('URI="#a"', 'URI="http://x"')}</Продавец>${ofAnna}`, [false, true]],
    ] as const) {
      const found = await check(aFile('часть.xml', `<Договор>${part.xml}${signatures}</Договор>`));
      expect(found.map(({ isValid }) => isValid)).toEqual(verdicts);
    }
  });

  it('finds the person in the store by the number of the certificate', async () => {
    const { serialNumber, issuerName } = installHolder(world.ivan);
    // XML signatures write the number in decimal, the certificate gives it in hexadecimal, hence
    // the conversion. The issuer name is deliberately a different one, so the certificate has to
    // be found by its number.
    const named = `<ds:X509IssuerSerial><ds:X509IssuerName>CN=x</ds:X509IssuerName>
      <ds:X509SerialNumber>${parseInt(serialNumber, 16)}</ds:X509SerialNumber></ds:X509IssuerSerial>`;
    expect(await checkXml(signed(named))).toMatchObject({ isValid: true, issuerName });
    const reason = expect.stringContaining('кто подписал') as string;
    const nobody = { reason, signFormat: 'XMLDsig', serialNumber: '0', isValid: false, isOtherParams: true };
    expect(await checkXml(signed(named, world.expired))).toEqual(nobody);
    // Replaces the digits that stand directly before a tag, which leaves the 509 in the element
    // names alone. 0xbeef is written as 48879, and the message must turn it back into BEEF, the
    // form in which users see certificate numbers.
    const missing = named.replace(/\d+(?=<)/, String(0xbeef));
    expect((await checkXml(signed(missing))).reason).toContain('импортируйте сертификат № BEEF');
  });

  it('is not signed by somebody whose certificate it merely holds', async () => {
    const bareKey = openssl(['pkey', '-in', world.expired.keyFile, '-pubout', '-outform', 'DER']);
    const key = `<ds:DEREncodedKeyValue>${bareKey.toString('base64')}</ds:DEREncodedKeyValue>`;
    const reason = expect.stringContaining('кто подписал') as string;
    const nobody = { reason, signFormat: 'XMLDsig', serialNumber: '0', isValid: false };
    // The bare key verifies the signature, but the enclosed certificate has a different key, so
    // the signer is unknown and isOtherParams is set. Without the bare key, below, nothing
    // confirms the signature, and toEqual makes sure that isOtherParams is absent.
    expect(await checkXml(signed(key + x509(world.ivan), world.expired))).toEqual({
      ...nobody,
      isOtherParams: true,
    });
    expect(await checkXml(signed(x509(world.ivan), world.expired))).toEqual(nobody);
    await expect(checkXml(signed('<ds:KeyName>Иван</ds:KeyName>'))).rejects.toMatchObject({
      title: 'Не удалось получить сертификат подписчика и проверить подпись',
    });
  });

  it('says why it cannot be checked', async () => {
    await expect(checkXml(signed().replace('URI=""', 'URI="http://x"'))).rejects.toMatchObject({
      title: 'Не удалось проверить подпись для файла договор.XML',
      text: 'verifyXmlSignature: Ссылка подписи не поддерживается: «http://x»',
    });
  });
});
