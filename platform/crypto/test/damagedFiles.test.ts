import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, describe, expect, it } from 'vitest';
import { cadesLevel, stampsOf } from '../cms/cades';
import { decryptBytes, readRecipients } from '../cms/envelopedData';
import { evidenceOf } from '../cms/evidence';
import { encodeSignedData, readSignedData } from '../cms/signedData';
import { findSignerCertificate, verifySigner } from '../cms/verifySigner';
import { openEncryptedPkcs8 } from '../files/encryptedPkcs8';
import { openPkcs12 } from '../files/pkcs12';
import { readSerializedStore } from '../files/serializedStore';
import { fromHex } from '../bytes';
import { parsePkcs8 } from '../keys/privateKey';
import { parsePublicKey } from '../keys/publicKey';
import { parseOcspResponse } from '../trust/ocsp';
import { parseTimeStampResponse } from '../trust/timeStamp';
import { parseCertificate } from '../x509/certificate';
import { readObjects, toPem } from '../x509/pem';
import { parseRequest, verifyRequest } from '../x509/request';
import { parseRevocationList } from '../x509/revocationList';
import { answerTimeStamp, openssl, testFile, testFolder, testWorld, type TestWorld } from './openssl';

/** Returns a function that damages bytes, with the same random numbers in every run (linear congruential generator). */
function damager(seed: number) {
  const next = (below: number): number => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return Math.floor((seed / 2 ** 32) * below);
  };
  return (whole: Uint8Array): Uint8Array => {
    const bytes = Uint8Array.from(whole);
    const kind = next(6);
    if (kind === 0) return bytes.subarray(0, next(bytes.length));
    if (kind === 1) return Buffer.concat([bytes.subarray(0, next(bytes.length)), bytes]);
    for (let i = next(4); i >= 0; i--) {
      // Most damage hits the start, where tags and lengths stand close together.
      const at = next(next(3) === 0 ? bytes.length : Math.min(bytes.length, 64));
      bytes[at] = [0, 0x80, 0x84, 0xff, next(256), bytes[at]! ^ (1 << next(8))][next(6)]!;
    }
    return bytes;
  };
}

const HOSTILE: readonly (readonly [string, Uint8Array])[] = [
  ['nothing', new Uint8Array()],
  ['2 GB claimed in 20 bytes', fromHex('30847fffffff0609' + '2a864886f70d010702a0')],
  ['nesting without end', fromHex('3080'.repeat(1_000_000))],
  ['definite nesting without end', nested(200_000)],
  ['zeros', new Uint8Array(1_000_000)],
  ['Base64 of nothing much', Buffer.from('MIAA'.repeat(500_000))],
  ['marker lines without end', Buffer.from('-----BEGIN CERTIFICATE-----\n'.repeat(200_000))],
];

function nested(depth: number): Uint8Array {
  const bytes = new Uint8Array(depth * 5);
  for (let i = 0; i < depth; i++) {
    const length = (depth - i - 1) * 5;
    bytes.set([0x30, 0x83, length >> 16, (length >> 8) & 255, length & 255], i * 5);
  }
  return bytes;
}

/** Reads all properties, because some are parsed only on first use. */
function readAll(object: object): void {
  for (let shape = object; shape !== Object.prototype; shape = Object.getPrototypeOf(shape) as object) {
    for (const name of Object.getOwnPropertyNames(shape)) void Reflect.get(object, name);
  }
}

/** The form in which Windows stores several certificates in one file. */
function serializedStore(certificate: Uint8Array): Uint8Array {
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const element = [numbers(32, 1, certificate.length), certificate];
  return Buffer.concat([numbers(0), Buffer.from('CERT'), ...element, numbers(0, 0, 0)]);
}

let world: TestWorld;
let seeds: Record<keyof typeof readers, Uint8Array>;

const readers = {
  certificate: (bytes: Uint8Array) => readAll(parseCertificate(bytes)),
  'revocation list': (bytes: Uint8Array) => {
    const list = parseRevocationList(bytes);
    readAll(list);
    list.find(parseCertificate(world.revoked.certificate));
  },
  request: (bytes: Uint8Array) => verifyRequest(parseRequest(bytes)),
  'public key': (bytes: Uint8Array) => parsePublicKey(bytes),
  'private key': (bytes: Uint8Array) => parsePkcs8(bytes),
  'encrypted private key': (bytes: Uint8Array) => openEncryptedPkcs8(bytes, '1'),
  'PKCS#12 file': (bytes: Uint8Array) => openPkcs12(bytes, '1'),
  'serialized store': (bytes: Uint8Array) => readSerializedStore(bytes).certificates.map(parseCertificate),
  'PEM file': (bytes: Uint8Array) => readObjects(bytes),
  signature: (bytes: Uint8Array) => {
    const signedData = readSignedData(bytes);
    encodeSignedData(signedData, 'PEM');
    const certificate = parseCertificate(world.ivan.certificate);
    for (const signer of signedData.signers) {
      void [cadesLevel(signer), evidenceOf(signer), stampsOf(signer, 'archive')];
      const found = findSignerCertificate(signedData, signer) ?? certificate;
      verifySigner({ signedData, signer, certificate: found });
    }
  },
  'encrypted file': (bytes: Uint8Array) => {
    readRecipients(bytes);
    const { certificate, key } = world.ivan;
    const keys = [{ certificate: parseCertificate(certificate), privateKey: parsePkcs8(key) }];
    decryptBytes({ from: bytes, keys });
  },
  'OCSP response': (bytes: Uint8Array) => parseOcspResponse(bytes),
  'time stamp': (bytes: Uint8Array) => parseTimeStampResponse(bytes),
};

beforeAll(() => {
  world = testWorld();
  const { ivan, issuer, ocspResponder, stampService } = world;
  const data = testFile('damaged/data', 'Договор');
  const subject = ['-issuer', issuer.certificateFile, '-cert', ivan.certificateFile];
  openssl(['ocsp', ...subject, '-reqout', 'damaged/ocsp']);
  const asked = readFileSync(join(testFolder(), 'damaged/ocsp'));
  const signer = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile];
  const holder = ['-inkey', ivan.keyFile, '-in', ivan.certificateFile];
  const password = ['-iter', '10', '-passout', 'pass:1'];
  const cms = ['cms', '-binary', '-in', data, '-outform', 'DER'];
  seeds = {
    certificate: ivan.certificate,
    'revocation list': world.revocationLists[0]!,
    request: openssl(['req', '-new', '-key', ivan.keyFile, '-subj', '/CN=x', '-outform', 'DER']),
    'public key': parseCertificate(ivan.certificate).spki,
    'private key': ivan.key,
    'encrypted private key': openssl([
      'pkcs8',
      '-topk8',
      '-in',
      ivan.keyFile,
      ...password,
      '-outform',
      'DER',
    ]),
    'PKCS#12 file': openssl(['pkcs12', '-export', ...holder, ...password]),
    'serialized store': serializedStore(ivan.certificate),
    'PEM file': Buffer.from(toPem(ivan.certificate, 'CERTIFICATE')),
    signature: openssl([...cms, '-sign', '-nodetach', '-cades', '-stream', ...signer]),
    'encrypted file': openssl([...cms, '-encrypt', '-gost89', ivan.certificateFile]),
    'OCSP response': issuer.answerOcsp(asked, ocspResponder),
    'time stamp': answerTimeStamp(openssl(['ts', '-query', '-data', data, '-cert']), stampService),
  };
});

const SAMPLES = 3000;
/**
 * Error messages that show a fault in the code, not in the file: a missing value, a stack overflow, a huge
 * allocation.
 */
const SLIPS = /undefined|null|is not (a function|iterable)|cannot (convert|mix)|call stack|array|allocation/i;

describe.each(Object.keys(readers) as (keyof typeof readers)[])('a damaged %s', (kind) => {
  it('ends in an error within a moment, or is read', () => {
    const whole = Buffer.from(seeds[kind]);
    readers[kind](whole);
    // Readers must not change the caller's bytes. Those of a `Buffer` are at risk, as its `slice` does not copy.
    expect(whole.equals(seeds[kind])).toBe(true);
    const damage = damager(kind.length);
    const samples = [
      ...HOSTILE,
      ...Array.from({ length: SAMPLES }, (_, i) => [`sample ${i}`, damage(seeds[kind])] as const),
    ];
    for (const [name, sample] of samples) {
      try {
        readers[kind](sample);
      } catch (error) {
        if (!(error instanceof Error) || SLIPS.test(error.message)) {
          throw new Error(`${name}: ${String(error)}`, { cause: error });
        }
      }
    }
  });
});
