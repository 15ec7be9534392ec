/*
 * Holds the requests, certificates and revocation lists built and parsed here against openssl in
 * both directions: openssl checks what the builders produce, and the parsers read what openssl
 * issued. The tests take the authorities and certificate holders from `testWorld`, while fresh
 * keys come from `makeKey`. The last two groups work without openssl's verdict: they check how
 * entries of an indirect list get their issuer, and that malformed or mismatched structures raise
 * `BerError`.
 */
import { X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { BerError } from '../asn1/ber';
import { derInteger, derSequence, derSetOf } from '../asn1/der';
import { fromHex, toHex } from '../bytes';
import { parsePkcs8, publicKeyOfPrivate } from '../keys/privateKey';
import { buildRevocationList } from '../test/buildRevocationList';
import { TestAuthority, openssl, testFile, testWorld, tryOpenssl, type TestKey } from '../test/openssl';
import { buildCertificate, parseCertificate } from './certificate';
import { ExtensionOid, extensionFromText } from './extensions';
import { encodeName, parseNameText } from './names';
import { toPem } from './pem';
import { buildRequest, parseRequest, verifyRequest } from './request';
import { parseRevocationList } from './revocationList';
import { verifySigned } from './signed';

/**
 * The order matters: SUBJECT_TEXT lists the same attributes one for one, so a change here needs
 * the same change there.
 */
const SUBJECT = [
  ['2.5.4.3', 'ООО "Ромашка"'],
  ['2.5.4.4', 'Иванов'],
  ['2.5.4.42', 'Иван Петрович'],
  ['2.5.4.12', 'Директор'],
  ['2.5.4.6', 'RU'],
  ['1.2.840.113549.1.9.1', 'ivan@example.ru'],
  ['1.2.643.3.131.1.1', '123456789012'],
  ['1.2.643.100.4', '7707083893'],
  ['1.2.643.100.1', '1027700132195'],
  ['1.2.643.100.5', '304500116000157'],
  ['1.2.643.100.3', '12345678901'],
].map(([type, value]) => ({ type: type!, value: value! }));

/**
 * What the parser must make of SUBJECT: one attribute per line, separated by CRLF, with the quotes
 * in a value left as they are. The two kinds of INN get different labels, depending on their type.
 */
const SUBJECT_TEXT = [
  'CN=ООО "Ромашка"',
  'SN=Иванов',
  'G=Иван Петрович',
  'T=Директор',
  'C=RU',
  'E=ivan@example.ru',
  'INN=123456789012',
  'ИНН ЮЛ=7707083893',
  'OGRN=1027700132195',
  'OGRNIP=304500116000157',
  'SNILS=12345678901',
].join('\r\n');

/**
 * A fixed time for structures that are only parsed here, where both ends of a validity period may
 * be equal. Tests in which openssl verifies the result take times around `Date.now()` instead,
 * because openssl compares them with the clock.
 */
const NOW = new Date('2030-01-02T03:04:05Z');

/** Value texts of extensions as the request form writes them, and how openssl shows the result. */
const EXTENSIONS: readonly (readonly [oid: string, text: string, shown: RegExp])[] = [
  [
    ExtensionOid.keyUsage,
    'critical,digitalSignature,nonRepudiation,decipherOnly',
    /Key Usage: critical\s+Digital Signature, Non Repudiation, Decipher Only\n/,
  ],
  [
    ExtensionOid.extendedKeyUsage,
    '1.3.6.1.5.5.7.3.2,1.3.6.1.5.5.7.3.4',
    /Extended Key Usage:\s+TLS Web Client Authentication, E-mail Protection\n/,
  ],
  [ExtensionOid.identificationKind, '0', /1\.2\.643\.100\.114:/],
  [
    ExtensionOid.subjectAltName,
    'ivan@example.ru,example.ru,10.0.0.1,https://example.ru/a',
    /email:ivan@example.ru, DNS:example.ru, IP Address:10.0.0.1, URI:https:\/\/example.ru\/a\n/,
  ],
  [ExtensionOid.certificatePolicies, '1.2.643.100.113.2', /Policy: Class of Signing Tool KC2\n/],
  [
    ExtensionOid.subjectSignTool,
    'Криптопровайдер Кворвекс',
    /Signing Tool of Subject:\s+Криптопровайдер Кворвекс\n/,
  ],
  [
    ExtensionOid.issuerSignTool,
    'Средство\\nУЦ\\nСертификат 1\\nСертификат 2',
    /signTool *: Средство\s+cATool *: УЦ\s+signToolCert *: Сертификат 1\s+cAToolCert *: Сертификат 2\n/,
  ],
];
/**
 * Encodes the text of each row and drops its pattern. Being a function, it runs inside a test, so
 * that an encoding error fails that test and not the loading of all of them.
 */
const encodedExtensions = () => EXTENSIONS.map(([oid, text]) => extensionFromText(oid, text));

/**
 * Creates a whole authority just to take its private key, so the subject has no significance. The
 * test of equal names below relies on two calls giving two different keys.
 */
function makeKey(key: TestKey) {
  return parsePkcs8(new TestAuthority({ subject: '/CN=key', key }).key);
}

describe('certificate requests', () => {
  it.each<TestKey>(['zode256', 'zode512', 'rsa', 'ec'])('with a key %s are issued by openssl', (kind) => {
    const key = makeKey(kind);
    const der = buildRequest({ subject: encodeName(SUBJECT), key, extensions: encodedExtensions() });
    const request = parseRequest(der);
    expect(verifyRequest(request)).toBe(true);
    expect(request.subjectName).toBe(SUBJECT_TEXT);

    const file = testFile('ours.req', toPem(der, 'CERTIFICATE REQUEST'));
    // The pattern is matched against `errors` because openssl reports the result of this check on
    // its error stream.
    expect(tryOpenssl(['req', '-verify', '-noout', '-in', file]).errors).toMatch(/OK/);
    const shown = openssl(['req', '-text', '-noout', '-in', file, '-nameopt', 'utf8']).toString();
    for (const [, , lines] of EXTENSIONS) expect(shown).toMatch(lines);
    // openssl does not show the value of this extension.
    expect(toHex(request.extensions.get(ExtensionOid.identificationKind)!.value)).toBe('020100');

    const issued = parseCertificate(testWorld().issuer.issueOn(readFileSync(file)));
    expect(issued.subjectName).toBe(SUBJECT_TEXT);
    // The request's signature verifies under the key in the issued certificate, which shows that
    // the key got through openssl unchanged.
    expect(verifySigned(request, issued.publicKey)).toBe(true);
  });

  it('are refused when a byte of them has changed', () => {
    const der = buildRequest({ subject: encodeName(SUBJECT), key: makeKey('zode256') });
    // 0x52 is the letter R, which first occurs in the country, so RU becomes SU. The DER structure
    // stays intact: parsing must still succeed, and only the signature check may fail.
    der[der.indexOf(0x52)]!++;
    expect(verifyRequest(parseRequest(der))).toBe(false);
  });
});

describe('certificates', () => {
  it('tell what openssl wrote into them', () => {
    const { issuer, root } = testWorld();
    const extensions = [
      'basicConstraints = critical, CA:TRUE, pathlen:1',
      'keyUsage = critical, keyCertSign, cRLSign',
      'extendedKeyUsage = clientAuth, 1.2.643.2.2.34.6',
      'authorityInfoAccess = OCSP;URI:http://ocsp.example.ru/, caIssuers;URI:http://example.ru/ca.cer',
      'crlDistributionPoints = URI:http://example.ru/1.crl, URI:ldap://example.ru/2',
      'nameConstraints = critical, permitted;email:.example.ru, excluded;IP:10.0.0.0/255.0.0.0',
      'subjectAltName = email:ivan@example.ru, IP:::1',
      'subjectSignTool = Подписант',
    ];
    // The plus sign puts CN and SN into one set. DER sorts the members of a set by their encoding,
    // and the SN sequence, with 19 bytes of content against 28, comes first; hence SN precedes CN
    // in the expected name. The end of validity lies after 2049, so it is encoded as
    // GeneralizedTime instead of UTCTime.
    const made = issuer.issue({
      subject: '/CN=Иванов Иван+SN=Иванов/O=ООО "Ромашка"/C=RU',
      key: 'rsa',
      extensions,
      notAfter: new Date('2051-02-03T04:05:06Z'),
    });
    const certificate = parseCertificate(made.certificate);
    // Node reads the same bytes independently and supplies the expected serial number and
    // fingerprint.
    const reference = new X509Certificate(made.certificate);
    // Only the fields listed here are compared. `fill(1, 15)` sets just the last of 16 bytes,
    // which gives the address ::1. The excluded range is eight bytes: four of address, then four
    // of mask.
    expect(certificate).toMatchObject({
      version: 3,
      serial: reference.serialNumber,
      subjectName: 'SN=Иванов\r\nCN=Иванов Иван\r\nO=ООО "Ромашка"\r\nC=RU',
      issuerName: parseCertificate(issuer.certificate).subjectName,
      organizationName: 'ООО "Ромашка"',
      notAfter: new Date('2051-02-03T04:05:06Z'),
      publicKeyAlgorithm: '1.2.840.113549.1.1.1',
      signatureAlgorithm: { oid: '1.2.643.7.1.1.3.2' },
      keyUsage: ['keyCertSign', 'cRLSign'],
      extendedKeyUsage: ['1.3.6.1.5.5.7.3.2', '1.2.643.2.2.34.6'],
      basicConstraints: { ca: true, pathLength: 1 },
      subjectAltNames: [
        { kind: 'email', text: 'ivan@example.ru' },
        { kind: 'ip', address: new Uint8Array(16).fill(1, 15) },
      ],
      nameConstraints: {
        permitted: [{ kind: 'email', text: '.example.ru' }],
        excluded: [{ kind: 'ip', address: Uint8Array.of(10, 0, 0, 0, 255, 0, 0, 0) }],
      },
      ocspUrls: ['http://ocsp.example.ru/'],
      caIssuerUrls: ['http://example.ru/ca.cer'],
      crlUrls: ['http://example.ru/1.crl', 'ldap://example.ru/2'],
      thumbprint: reference.fingerprint.replaceAll(':', '').toLowerCase(),
      isSelfSigned: false,
    });
    const issuerData = parseCertificate(issuer.certificate);
    // The two key identifiers link the certificate to its issuer; the signature check after it
    // proves the link.
    expect(certificate.authorityKeyId).toEqual(issuerData.subjectKeyId);
    expect(verifySigned(certificate, issuerData.publicKey)).toBe(true);
    expect(parseCertificate(root.certificate).isSelfSigned).toBe(true);
  });

  it('that only bear the same name twice are not self-signed', () => {
    const name = encodeName(parseNameText('CN=Корень'));
    const [key, other] = [makeKey('zode256'), makeKey('zode256')];
    const fields = { serial: 1n, issuer: name, subject: name, notBefore: NOW, notAfter: NOW, signer: key };
    // The argument supplies only the public key. `fields.signer` signs with `key` both times, so
    // `certificate(other)` has equal names but a signature that its own key does not verify.
    const certificate = (signer: typeof key): Uint8Array =>
      buildCertificate({ ...fields, publicKey: publicKeyOfPrivate(signer) });
    expect(parseCertificate(certificate(key)).isSelfSigned).toBe(true);
    expect(parseCertificate(certificate(other)).isSelfSigned).toBe(false);
  });

  it('made here are trusted by openssl as their own root', () => {
    const key = makeKey('zode512');
    const subject = encodeName(SUBJECT);
    // The serial number is above 2^53, where a plain number would lose digits. Validity starts a
    // second ago, so that openssl does not find it in the future.
    const der = buildCertificate({
      serial: 999_999_999_999_999_999n,
      issuer: subject,
      subject,
      notBefore: new Date(Date.now() - 1000),
      notAfter: new Date(Date.now() + 60_000),
      publicKey: publicKeyOfPrivate(key),
      extensions: [extensionFromText(ExtensionOid.keyUsage, 'critical,keyCertSign,digitalSignature')],
      signer: key,
    });
    const file = testFile('own.pem', toPem(der, 'CERTIFICATE'));
    // Without `-check_ss_sig`, openssl does not check the signature of a trusted self-signed
    // certificate, and a wrong one would go unnoticed.
    expect(openssl(['verify', '-check_ss_sig', '-CAfile', file, file]).toString()).toMatch(/OK/);
    // Both sides must write the serial number as upper-case hex with whole bytes: here
    // 0DE0B6B3A763FFFF, with the leading zero.
    expect(openssl(['x509', '-serial', '-noout', '-in', file]).toString().trim()).toBe(
      `serial=${parseCertificate(der).serial}`,
    );
  });
});

describe('revocation lists', () => {
  it('of openssl name the revoked certificate with time and reason', () => {
    const { revocationLists, revoked, ivan, issuer } = testWorld();
    const list = parseRevocationList(revocationLists[0]!);
    expect(list.issuerName).toBe(parseCertificate(issuer.certificate).subjectName);
    expect(list.crlNumber).toBe('1');
    expect(verifySigned(list, parseCertificate(issuer.certificate).publicKey)).toBe(true);
    const entry = list.find(parseCertificate(revoked.certificate));
    expect(entry?.reason).toBe(1);
    // Allows five minutes between the revocation and this check.
    expect(Math.abs(Date.now() - entry!.revokedAt.getTime())).toBeLessThan(300_000);
    expect(list.find(parseCertificate(ivan.certificate))).toBeUndefined();
    // Has the serial number of the revoked certificate but another issuer. Serial numbers are
    // unique only per issuer, so `find` must compare both.
    const namesake = { ...parseCertificate(revoked.certificate), issuer: encodeName(SUBJECT) };
    expect(list.find(namesake)).toBeUndefined();
  });

  it('made here make openssl refuse the revoked certificate and accept the other', () => {
    const { root, issuer, chainFile, ivan, anna512 } = testWorld();
    // Builds a list signed by the given authority, in PEM so that several can be joined in one
    // file. Its number, 2 ** 40, does not fit in 32 bits.
    const list = (holder: typeof root, ...revoked: bigint[]): string => {
      const der = buildRevocationList({
        issuer: parseCertificate(holder.certificate).subject,
        thisUpdate: new Date(Date.now() - 1000),
        nextUpdate: new Date(Date.now() + 60_000),
        number: 2 ** 40,
        revoked: revoked.map((serial) => ({ serial, time: new Date(), reason: 4 })),
        signer: parsePkcs8(holder.key),
      });
      return toPem(der, 'X509 CRL');
    };
    const { serial } = parseCertificate(ivan.certificate);
    // `-crl_check_all` needs a list for every certificate of the chain, so the root contributes
    // one too, with no entries. The parsed serial is hex without a prefix, hence the `0x`.
    const lists = testFile('lists.pem', list(issuer, BigInt(`0x${serial}`)) + list(root));
    const verify = (file: string) =>
      tryOpenssl(['verify', '-crl_check_all', '-CRLfile', lists, '-CAfile', chainFile, file]);
    expect(verify(ivan.certificateFile).errors).toMatch(/certificate revoked/);
    // Passes under the same lists, so the refusal above comes from the entry and not from an
    // unusable list.
    expect(verify(anna512.certificateFile)).toMatchObject({ ok: true });
  });
});

describe('indirect revocation lists', () => {
  it('name the issuer of an entry also for the entries behind it', () => {
    const [own, other, third] = ['CN=own', 'CN=other', 'CN=third'].map((text) =>
      encodeName(parseNameText(text)),
    );
    // The value is a sequence with the single field [4] set to true, which marks the list as
    // indirect: its entries may belong to other issuers.
    const indirect = {
      oid: ExtensionOid.issuingDistributionPoint,
      critical: true,
      value: fromHex('30038401ff'),
    };
    const fields = { issuer: own!, thisUpdate: NOW, nextUpdate: NOW, number: 1, signer: makeKey('ec') };
    // An entry without an issuer takes that of the entry before it, and the first takes that of
    // the list. So 1 belongs to `own`, 2 and 3 to `other`, and 4 to `third`. If 3 fell back to the
    // list's issuer, the result would be [[1, 3], [2], [4]].
    const revoked = [
      { serial: 1n, time: NOW },
      { serial: 2n, time: NOW, issuer: other },
      { serial: 3n, time: NOW },
      { serial: 4n, time: NOW, issuer: third },
    ];
    const list = parseRevocationList(buildRevocationList({ ...fields, revoked, extensions: [indirect] }));
    const found = [own!, other!, third!].map((issuer) =>
      [1, 2, 3, 4].filter((serial) => list.find({ issuer, serialBytes: Uint8Array.of(serial) })),
    );
    expect(found).toEqual([[1], [2, 3], [4]]);
  });
});

describe('damaged and hostile structures', () => {
  const readers = { parseCertificate, parseRevocationList, parseRequest };
  const samples = (): [keyof typeof readers, Uint8Array][] => [
    ['parseCertificate', testWorld().ivan.certificate],
    ['parseRevocationList', testWorld().revocationLists[0]!],
    [
      'parseRequest',
      buildRequest({
        subject: encodeName(SUBJECT),
        key: makeKey('zode256'),
        extensions: encodedExtensions(),
      }),
    ],
  ];

  it('are refused with a name that cannot be read, which would fail wherever it is shown', () => {
    const signer = makeKey('ec');
    const good = encodeName(parseNameText('CN=Иван'));
    // Well-formed DER, but not a name: the attribute has an integer where its type should be, and
    // no value.
    const bad = derSequence(derSetOf([derSequence(derInteger(1))]));
    const fields = {
      serial: 1n,
      notBefore: NOW,
      notAfter: NOW,
      publicKey: publicKeyOfPrivate(signer),
      signer,
    };
    const list = { thisUpdate: NOW, nextUpdate: NOW, number: 1, revoked: [], signer };
    // Puts the bad name in each position in turn, so the parser must read both names while parsing
    // and not only when one is displayed.
    for (const [issuer, subject] of [
      [good, bad],
      [bad, good],
    ] as const) {
      expect(() => parseCertificate(buildCertificate({ ...fields, issuer, subject }))).toThrow(BerError);
    }
    expect(() => parseRevocationList(buildRevocationList({ ...list, issuer: bad }))).toThrow(BerError);
  });

  it('are not taken for another kind', () => {
    // Gives every sample to every reader: of the nine pairs, three must parse and six must throw.
    // All three kinds are a signed sequence on the outside, so a reader has to tell them apart by
    // the contents.
    for (const [kind, der] of samples()) {
      for (const [name, read] of Object.entries(readers)) {
        if (name === kind) expect(() => read(der)).not.toThrow();
        else expect(() => read(der), `${name} of a ${kind}`).toThrow(BerError);
      }
    }
  });
});
