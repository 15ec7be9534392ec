import { randomBytes } from 'node:crypto';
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
  constructedContextTag,
  expectTag,
  firstOf,
  octetStringOf,
  oidOf,
  readBer,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { der, derOctets, derOid, derSequence } from '../asn1/der';
import { expectBytes } from '../bytes';
import { ZODE_KEYS, encodeZodePublicKey } from '../keys/publicKey';
import type { CertificateData } from '../x509/certificate';
import { UnknownEncryption, type ContentCipher } from './contentCiphers';
import type { KeyAgreement, KeyHolder, KeyTransport, ReceivedAgreement, ReceivedKey } from './recipients';

/** R 1323565.1.025-2019: OIDs of the key wrap KExp15 with each cipher. */
const WRAP_OIDS: Readonly<Record<BlockCipher, string>> = {
  magma: '1.2.643.7.1.1.7.1.1',
  kuznyechik: '1.2.643.7.1.1.7.2.1',
};
const wrapByOid = (oid: string): BlockCipher | undefined =>
  (['magma', 'kuznyechik'] as const).find((cipher) => WRAP_OIDS[cipher] === oid);

const AGREEMENTS: Readonly<Record<32 | 64, string>> = {
  32: '1.2.643.7.1.1.6.1',
  64: '1.2.643.7.1.1.6.2',
};

const UKM_LENGTH = 32;
const OLD_UKM_LENGTH = 8;

/** Input of the key agreement: the private key of one side and the public key of the other. */
interface Side {
  readonly curve: Curve;
  readonly privateKey: Uint8Array;
  readonly publicKey: Uint8Array;
}

/** Calls `use` with a new key pair of the sender, for this recipient only, and clears its private key afterwards. */
function withNewSender<T>(
  certificate: CertificateData,
  key: Uint8Array,
  use: (side: Side, spki: Uint8Array) => T,
): T {
  const { zode, algorithm } = certificate.publicKey;
  if (!zode) throw new Error(`Для ключа вида ${algorithm} шифрование невозможно`);
  if (key.length !== 32) throw new Error('Этому получателю нужен шифр с ключом 256 бит');
  const { curve, point } = zode;
  const privateKey = generatePrivateKey(curve);
  try {
    return use(
      { curve, privateKey, publicKey: point },
      encodeZodePublicKey(curve, publicKeyOf(curve, privateKey)),
    );
  } finally {
    privateKey.fill(0);
  }
}

/** Calls `use` with the two keys of KExp15 and its IV, which begins at byte 24 of the UKM. */
function withWrapKeys<T>(
  side: Side,
  cipher: BlockCipher,
  ukm: Uint8Array,
  use: (keys: { cipher: BlockCipher; macKey: Uint8Array; cipherKey: Uint8Array; iv: Uint8Array }) => T,
): T {
  const keys = keg({ ...side, ukm: expectBytes(ukm, UKM_LENGTH, 'ukm') });
  const iv = ukm.subarray(24, cipher === 'magma' ? 28 : 32);
  try {
    return use({ cipher, macKey: keys.subarray(0, 32), cipherKey: keys.subarray(32), iv });
  } finally {
    keys.fill(0);
  }
}

function wrapNew(side: Side, key: Uint8Array, content: ContentCipher) {
  const cipher: BlockCipher = content === 'magma' ? 'magma' : 'kuznyechik';
  const ukm = new Uint8Array(randomBytes(UKM_LENGTH));
  return {
    ukm,
    algorithm: derSequence(derOid(WRAP_OIDS[cipher]), derSequence(derOid(AGREEMENTS[side.curve.size]))),
    encryptedKey: withWrapKeys(side, cipher, ukm, (keys) => kexp15({ ...keys, key })),
  };
}

export const agreeWithZode = (
  certificate: CertificateData,
  key: Uint8Array,
  cipher: ContentCipher,
): KeyAgreement =>
  withNewSender(certificate, key, (side, spki) => ({
    ...wrapNew(side, key, cipher),
    sender: readBer(spki).body,
  }));

export const transportWithZode = (
  certificate: CertificateData,
  key: Uint8Array,
  cipher: ContentCipher,
): KeyTransport =>
  withNewSender(certificate, key, (side, spki) => {
    if (cipher === 'zode28147') return wrapOld(certificate, side, spki, key);
    const { ukm, algorithm, encryptedKey } = wrapNew(side, key, cipher);
    return { algorithm, encryptedKey: derSequence(derOctets(encryptedKey), spki, derOctets(ukm)) };
  });

/** The hash of the key agreement for 28147. It must return a key of 32 bytes, so keys of 512 bits use the 256-bit hash, too. */
const oldHash = ({ publicKeyAlgorithm }: CertificateData): 'zode94' | 'zode256' =>
  ZODE_KEYS[publicKeyAlgorithm]?.digest === 'zode94' ? 'zode94' : 'zode256';

/** RFC 4490, 4.2: key transport for the cipher ZODE 28147. */
function wrapOld(certificate: CertificateData, side: Side, spki: Uint8Array, key: Uint8Array): KeyTransport {
  const ukm = new Uint8Array(randomBytes(OLD_UKM_LENGTH));
  const kek = agreeKey({ ...side, ukm, hash: oldHash(certificate) });
  const { encryptedKey, mac } = wrapKey28147({ kek, ukm, sbox: 'Z', key });
  kek.fill(0);
  const sender = der(constructedContextTag(0), readBer(spki).body);
  return {
    // This form of key transport has no OID of its own: it is named by the algorithm of the recipient's key.
    algorithm: firstOf(readWhole(certificate.spki, Tag.sequence)).raw,
    encryptedKey: derSequence(
      derSequence(derOctets(encryptedKey), derOctets(mac)),
      der(constructedContextTag(0), derOid(sboxOid('Z')), sender, derOctets(ukm)),
    ),
  };
}

/** `sender` holds the fields of a SubjectPublicKeyInfo. Its curve is not read, as it must be the recipient's. */
function receivingSide({ privateKey }: KeyHolder, sender: BerValue): Side {
  if (privateKey.kind !== 'zode') throw new BerError('The entry was made for a key of another kind');
  const [, bits] = childrenOf(sender);
  const point = readWhole(bitStringOf(expectTag(bits, Tag.bitString)), Tag.octetString).body;
  return { curve: privateKey.curve, privateKey: privateKey.value, publicKey: point };
}

export function openZodeAgreement(holder: KeyHolder, received: ReceivedAgreement): Uint8Array {
  const { algorithm, encryptedKey, sender, ukm } = received;
  const cipher = wrapByOid(algorithm.oid);
  if (!cipher || !ukm) throw new UnknownEncryption(algorithm.oid);
  const side = receivingSide(holder, sender);
  return withWrapKeys(side, cipher, ukm, (keys) => kimp15({ ...keys, wrapped: encryptedKey }));
}

export const isZodeTransport = (oid: string): boolean =>
  wrapByOid(oid) !== undefined || ZODE_KEYS[oid] !== undefined;

export function openZodeTransport(holder: KeyHolder, { algorithm, encryptedKey }: ReceivedKey): Uint8Array {
  const fields = childrenOf(readWhole(encryptedKey, Tag.sequence));
  const cipher = wrapByOid(algorithm.oid);
  if (!cipher) return unwrapOld(holder, fields);
  const [wrapped, sender, ukm] = fields;
  const side = receivingSide(holder, expectTag(sender, Tag.sequence));
  const ukmBytes = octetStringOf(ukm);
  return withWrapKeys(side, cipher, ukmBytes, (keys) => kimp15({ ...keys, wrapped: octetStringOf(wrapped) }));
}

function unwrapOld(holder: KeyHolder, [wrapped, parameters]: BerValue[]): Uint8Array {
  // `parts` are the encrypted key, an optional mask that no program uses, and the MAC.
  const parts = childrenOf(expectTag(wrapped, Tag.sequence));
  const [set, sender, ukm] = childrenOf(expectTag(parameters, constructedContextTag(0)));
  const sbox = sboxByOid(oidOf(expectTag(set, Tag.oid)));
  if (!sbox) throw new BerError('The key was wrapped with an unknown table of substitutions');
  const side = receivingSide(holder, expectTag(sender, constructedContextTag(0)));
  const ukmBytes = octetStringOf(ukm);
  const kek = agreeKey({ ...side, ukm: ukmBytes, hash: oldHash(holder.certificate) });
  try {
    return unwrapKey28147({
      kek,
      ukm: ukmBytes,
      sbox,
      encryptedKey: octetStringOf(parts[0]),
      mac: octetStringOf(parts.at(-1)),
    });
  } finally {
    kek.fill(0);
  }
}
