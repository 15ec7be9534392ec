import {
  constants,
  createPrivateKey,
  createPublicKey,
  privateDecrypt,
  publicEncrypt,
  randomBytes,
} from 'node:crypto';
import { sboxByOid, sboxOid, type BlockCipher } from '../algorithms/ciphers';
import type { Curve } from '../algorithms/curves';
import { agreeKey, keg } from '../algorithms/keyAgreement';
import { kexp15, kimp15, unwrapKey28147, wrapKey28147 } from '../algorithms/keyWrap';
import { generatePrivateKey, publicKeyOf } from '../algorithms/zodeSignature';
import {
  BerError,
  Tag,
  bitStringOf,
  childrenOf,
  context,
  contextSet,
  expectTag,
  octetsOf,
  oidOf,
  readBer,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { der, derInteger, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import type { PrivateKey } from '../keys/privateKey';
import { ZODE_KEYS, encodeZodePublicKey } from '../keys/publicKey';
import type { CertificateData } from '../x509/certificate';
import { readAlgorithm } from '../x509/signed';
import { encodeCertificateId, readCertificateId, type CertificateId } from './certificateId';
import type { ContentCipher } from './contentCiphers';

/** A certificate with its private key: somebody who may open the file. */
export interface KeyHolder {
  readonly certificate: CertificateData;
  readonly privateKey: PrivateKey;
}

/** One recipient's entry in an encrypted file. */
export interface Recipient {
  readonly id: CertificateId;
  /** The key of the content; throws when the entry was made for another key. */
  openWith(holder: KeyHolder): Uint8Array;
}

export type RecipientForm = 'keyTransport' | 'keyAgreement';

const RSA_KEY = '1.2.840.113549.1.1.1';

/** R 1323565.1.025-2019: KExp15 with either cipher. */
const WRAPS: Readonly<Record<string, BlockCipher>> = {
  '1.2.643.7.1.1.7.1.1': 'magma',
  '1.2.643.7.1.1.7.2.1': 'kuznyechik',
};
const WRAP_OIDS: Readonly<Record<BlockCipher, string>> = {
  magma: '1.2.643.7.1.1.7.1.1',
  kuznyechik: '1.2.643.7.1.1.7.2.1',
};
const AGREEMENTS: Readonly<Record<32 | 64, string>> = {
  32: '1.2.643.7.1.1.6.1',
  64: '1.2.643.7.1.1.6.2',
};

/** The part of the UKM that is the IV of the wrapped key. */
const wrapIv = (ukm: Uint8Array, cipher: BlockCipher): Uint8Array =>
  ukm.slice(24, cipher === 'magma' ? 28 : 32);

interface ZodeSide {
  readonly curve: Curve;
  readonly privateKey: Uint8Array;
  readonly publicKey: Uint8Array;
}

function wrapWithKeg(side: ZodeSide, cipher: BlockCipher, ukm: Uint8Array, key: Uint8Array): Uint8Array {
  const keys = keg({ ...side, ukm });
  const iv = wrapIv(ukm, cipher);
  try {
    return kexp15({ cipher, macKey: keys.subarray(0, 32), cipherKey: keys.subarray(32), iv, key });
  } finally {
    keys.fill(0);
  }
}

function unwrapWithKeg(
  side: ZodeSide,
  cipher: BlockCipher,
  ukm: Uint8Array,
  wrapped: Uint8Array,
): Uint8Array {
  const keys = keg({ ...side, ukm });
  const iv = wrapIv(ukm, cipher);
  try {
    return kimp15({ cipher, macKey: keys.subarray(0, 32), cipherKey: keys.subarray(32), iv, wrapped });
  } finally {
    keys.fill(0);
  }
}

/** The entry of one recipient in a new file. */
export function encodeRecipient(
  certificate: CertificateData,
  key: Uint8Array,
  cipher: ContentCipher,
  form: RecipientForm,
): Uint8Array {
  const { publicKey } = certificate;
  if (publicKey.algorithm === RSA_KEY) {
    const spki = createPublicKey({ key: Buffer.from(publicKey.spki), format: 'der', type: 'spki' });
    const encrypted = publicEncrypt({ key: spki, padding: constants.RSA_PKCS1_PADDING }, key);
    return transportEntry(certificate, derSequence(derOid(RSA_KEY), derNull()), encrypted);
  }
  const { zode } = publicKey;
  if (!zode) throw new Error(`Nothing can be encrypted for a key of the kind ${publicKey.algorithm}`);
  if (key.length !== 32) throw new Error('This recipient needs a cipher with a key of 256 bits');
  const { curve } = zode;
  const privateKey = generatePrivateKey(curve);
  const side: ZodeSide = { curve, privateKey, publicKey: zode.point };
  const ephemeral = encodeZodePublicKey(curve, publicKeyOf(curve, privateKey));
  try {
    if (form === 'keyAgreement') return agreementEntry(certificate, side, ephemeral, key, cipher);
    if (cipher === 'zode28147') return oldTransportEntry(certificate, side, ephemeral, key);
    const wrap = wrapCipher(cipher);
    const ukm = new Uint8Array(randomBytes(32));
    const wrapped = wrapWithKeg(side, wrap, ukm, key);
    return transportEntry(
      certificate,
      derSequence(derOid(WRAP_OIDS[wrap]), derSequence(derOid(AGREEMENTS[curve.size]))),
      derSequence(derOctets(wrapped), ephemeral, derOctets(ukm)),
    );
  } finally {
    privateKey.fill(0);
  }
}

const wrapCipher = (cipher: ContentCipher): BlockCipher => (cipher === 'magma' ? 'magma' : 'kuznyechik');

const transportEntry = (
  certificate: CertificateData,
  algorithm: Uint8Array,
  encryptedKey: Uint8Array,
): Uint8Array =>
  derSequence(derInteger(0), encodeCertificateId(certificate), algorithm, derOctets(encryptedKey));

/** RFC 4490, 4.2. */
function oldTransportEntry(
  certificate: CertificateData,
  side: ZodeSide,
  ephemeral: Uint8Array,
  key: Uint8Array,
): Uint8Array {
  const ukm = new Uint8Array(randomBytes(8));
  const kek = agreeKey({ ...side, ukm, hash: oldHash(certificate) });
  const { encryptedKey, mac } = wrapKey28147({ kek, ukm, sbox: 'Z', key });
  kek.fill(0);
  const [algorithm] = childrenOf(readWhole(certificate.spki, Tag.sequence));
  const transport = derSequence(
    derSequence(derOctets(encryptedKey), derOctets(mac)),
    der(contextSet(0), derOid(sboxOid('Z')), der(contextSet(0), readBer(ephemeral).body), derOctets(ukm)),
  );
  return transportEntry(certificate, algorithm!.raw, transport);
}

/** Keys of 512 bits agree by the hash of 256 bits here as well. */
const oldHash = ({ publicKeyAlgorithm }: CertificateData): 'zode94' | 'zode256' =>
  ZODE_KEYS[publicKeyAlgorithm]?.digest === 'zode94' ? 'zode94' : 'zode256';

/** RFC 5652, 6.2.2, with a key pair made for this one recipient. */
function agreementEntry(
  certificate: CertificateData,
  side: ZodeSide,
  ephemeral: Uint8Array,
  key: Uint8Array,
  cipher: ContentCipher,
): Uint8Array {
  const wrap = wrapCipher(cipher);
  const ukm = new Uint8Array(randomBytes(32));
  const wrapped = wrapWithKeg(side, wrap, ukm, key);
  return der(
    contextSet(1),
    derInteger(3),
    der(contextSet(0), der(contextSet(1), readBer(ephemeral).body)),
    der(contextSet(1), derOctets(ukm)),
    derSequence(derOid(WRAP_OIDS[wrap]), derSequence(derOid(AGREEMENTS[side.curve.size]))),
    derSequence(derSequence(encodeCertificateId(certificate), derOctets(wrapped))),
  );
}

/** Entries of kinds that need no certificate (passwords, shared keys) are passed over. */
export const readRecipientInfos = (infos: BerValue): Recipient[] =>
  childrenOf(expectTag(infos, Tag.set)).flatMap((info) => {
    if (info.tag === Tag.sequence) return [readTransport(info)];
    return info.tag === contextSet(1) ? readAgreement(info) : [];
  });

function readTransport(info: BerValue): Recipient {
  const [, id, algorithm, encryptedKey] = childrenOf(info);
  if (!id) throw new BerError('A recipient without a name');
  return {
    id: readCertificateId(id),
    openWith(holder) {
      const key = octetsOf(expectTag(encryptedKey, Tag.octetString));
      const { oid } = readAlgorithm(algorithm);
      if (oid === RSA_KEY) return openRsa(holder.privateKey, key);
      const wrap = WRAPS[oid];
      if (wrap) return openTransport(holder, wrap, key);
      if (ZODE_KEYS[oid]) return openOldTransport(holder, key);
      throw new BerError(`The key transport ${oid} is not supported`);
    },
  };
}

/** `ephemeral` holds the fields of a SubjectPublicKeyInfo; its curve can only be the recipient's own. */
function zodeSide({ privateKey }: KeyHolder, ephemeral: BerValue): ZodeSide {
  if (privateKey.kind !== 'zode') throw new BerError('The entry was made for a key of another kind');
  const [, bits] = childrenOf(ephemeral);
  const point = readWhole(bitStringOf(expectTag(bits, Tag.bitString)), Tag.octetString).body;
  return { curve: privateKey.curve, privateKey: privateKey.value, publicKey: point };
}

function openTransport(holder: KeyHolder, cipher: BlockCipher, transport: Uint8Array): Uint8Array {
  const [wrapped, ephemeral, ukm] = childrenOf(readWhole(transport, Tag.sequence));
  const side = zodeSide(holder, expectTag(ephemeral, Tag.sequence));
  return unwrapWithKeg(side, cipher, octetsOf(expectTag(ukm, Tag.octetString)), octetsOf(wrapped!));
}

function openOldTransport(holder: KeyHolder, transport: Uint8Array): Uint8Array {
  const [wrapped, parameters] = childrenOf(readWhole(transport, Tag.sequence));
  const [encryptedKey, ...rest] = childrenOf(expectTag(wrapped, Tag.sequence));
  const [set, ephemeral, ukm] = childrenOf(expectTag(parameters, contextSet(0)));
  const sbox = sboxByOid(oidOf(expectTag(set, Tag.oid)));
  if (!sbox) throw new BerError('The key was wrapped with an unknown table of substitutions');
  const side = zodeSide(holder, expectTag(ephemeral, contextSet(0)));
  const ukmBytes = octetsOf(expectTag(ukm, Tag.octetString));
  const kek = agreeKey({ ...side, ukm: ukmBytes, hash: oldHash(holder.certificate) });
  try {
    return unwrapKey28147({
      kek,
      ukm: ukmBytes,
      sbox,
      encryptedKey: octetsOf(expectTag(encryptedKey, Tag.octetString)),
      mac: octetsOf(expectTag(rest.at(-1), Tag.octetString)),
    });
  } finally {
    kek.fill(0);
  }
}

/** RFC 5652, 6.2.2: one key of the sender for several recipients, each with an entry of its own. */
function readAgreement(info: BerValue): Recipient[] {
  const fields = childrenOf(info);
  const ukm = fields[2]?.tag === contextSet(1) ? fields.splice(2, 1)[0] : undefined;
  const [, originator, algorithm, entries] = fields;
  return childrenOf(expectTag(entries, Tag.sequence)).map((entry) => {
    const [id, encryptedKey] = childrenOf(expectTag(entry, Tag.sequence));
    if (!id) throw new BerError('A recipient without a name');
    // The [0] form is a SEQUENCE that begins with the key identifier.
    const [keyId] = id.tag === contextSet(0) ? childrenOf(id) : [];
    return {
      id: readCertificateId(keyId ? { ...keyId, tag: context(0) } : id),
      openWith(holder) {
        const { oid } = readAlgorithm(algorithm);
        const wrap = WRAPS[oid];
        if (!wrap) throw new BerError(`The key agreement ${oid} is not supported`);
        const [sender] = childrenOf(expectTag(originator, contextSet(0)));
        const side = zodeSide(holder, expectTag(sender, contextSet(1)));
        const [ukmBytes] = childrenOf(expectTag(ukm, contextSet(1))).map((value) => octetsOf(value));
        return unwrapWithKeg(side, wrap, ukmBytes!, octetsOf(expectTag(encryptedKey, Tag.octetString)));
      },
    };
  });
}

function openRsa(key: PrivateKey, encrypted: Uint8Array): Uint8Array {
  if (key.kind !== 'node') throw new BerError('The entry was made for a key of another kind');
  const secret = createPrivateKey({ key: Buffer.from(key.pkcs8), format: 'der', type: 'pkcs8' });
  // Node.js leaves taking off this padding to its callers. RFC 8017, 7.2.2: 0, 2, at least eight other bytes, 0.
  const block = privateDecrypt({ key: secret, padding: constants.RSA_NO_PADDING }, encrypted);
  const end = block.indexOf(0, 2);
  if (block[0] !== 0 || block[1] !== 2 || end < 10) throw new BerError('The entry was made for another key');
  return new Uint8Array(block.subarray(end + 1));
}
