/*
 * Encrypts the content key for RSA and EC certificates and recovers it with the matching private
 * key. RSA encrypts the content key itself. For EC, a Diffie-Hellman secret goes through
 * `deriveKek`, and the resulting key wraps the content key with AES. Both EC directions share that
 * derivation, so sender and recipient must feed it identical bytes. The functions that open an
 * entry get their key from `privateKeyObject`, which rejects a holder whose key is of another
 * type.
 */
import {
  constants,
  createCipheriv,
  createDecipheriv,
  diffieHellman,
  generateKeyPairSync,
  privateDecrypt,
  publicEncrypt,
  type KeyObject,
} from 'node:crypto';
import { hashBytes, hashNameByOid, type HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  oidOf,
  readBer,
  readWhole,
} from '../asn1/ber';
import { der, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes } from '../bytes';
import { NodeKeyOid, nodePrivateKey, nodePublicKey } from '../keys/nodeKeys';
import type { PublicKey } from '../keys/publicKey';
import { readAlgorithm } from '../x509/signed';
import { UnknownEncryption } from './contentCiphers';
import type { KeyAgreement, KeyHolder, KeyTransport, ReceivedAgreement, ReceivedKey } from './recipients';

/**
 * A key that is not of kind `node` leaves `key` undefined, so the same comparison rejects it as
 * well as an RSA key where EC is needed.
 */
function privateKeyObject({ privateKey }: KeyHolder, type: 'rsa' | 'ec'): KeyObject {
  const key = privateKey.kind === 'node' ? nodePrivateKey(privateKey.pkcs8) : undefined;
  if (key?.asymmetricKeyType !== type) throw new BerError('The entry was made for a key of another kind');
  return key;
}

export const encryptWithRsa = ({ spki }: PublicKey, key: Uint8Array): KeyTransport => ({
  algorithm: derSequence(derOid(NodeKeyOid.rsa), derNull()),
  encryptedKey: publicEncrypt({ key: nodePublicKey(spki), padding: constants.RSA_PKCS1_PADDING }, key),
});

export function openRsaTransport(holder: KeyHolder, { encryptedKey }: ReceivedKey): Uint8Array {
  const key = privateKeyObject(holder, 'rsa');
  // `privateDecrypt` of Node.js 20 rejects PKCS#1 v1.5 padding, so the padding is removed here. RFC 8017, 7.2.2: it consists
  // of 0, 2, at least eight bytes other than 0, and 0.
  const block = privateDecrypt({ key, padding: constants.RSA_NO_PADDING }, encryptedKey);
  // The search starts after the two leading bytes. Eight padding bytes fill indexes 2 to 9, so the
  // separator is at index 10 or later; `end < 10` also covers -1, when there is no separator.
  const end = block.indexOf(0, 2);
  if (block[0] !== 0 || block[1] !== 2 || end < 10) throw new BerError('The entry was made for another key');
  return new Uint8Array(block.subarray(end + 1));
}

/** RFC 8017, A.2.1: OAEP padding uses SHA-1 unless the parameters name another hash. */
export function openOaepTransport(holder: KeyHolder, { algorithm, encryptedKey }: ReceivedKey): Uint8Array {
  const fields = algorithm.parameters ? childrenOf(readWhole(algorithm.parameters, Tag.sequence)) : [];
  const named = fields.find(({ tag }) => tag === constructedContextTag(0));
  // The [0] field holds an AlgorithmIdentifier, of which only the OID matters here.
  const hash = named ? hashNameByOid(readAlgorithm(childrenOf(named)[0]).oid) : 'sha1';
  if (!hash) throw new BerError('The key was padded with an unknown hash');
  const key = privateKeyObject(holder, 'rsa');
  const padding = constants.RSA_PKCS1_OAEP_PADDING;
  return new Uint8Array(privateDecrypt({ key, padding, oaepHash: hash }, encryptedKey));
}

/** RFC 5753, 7.1.4: OIDs of Diffie-Hellman key agreement, each with the hash of its key derivation (X9.63). */
const SCHEMES: Readonly<Record<string, HashName>> = {
  '1.3.133.16.840.63.0.2': 'sha1',
  '1.3.132.1.11.0': 'sha224',
  '1.3.132.1.11.1': 'sha256',
  '1.3.132.1.11.2': 'sha384',
  '1.3.132.1.11.3': 'sha512',
};
/**
 * New entries use this scheme; `openEcAgreement` accepts each one in `SCHEMES`.
 */
const SHA256_SCHEME = '1.3.132.1.11.1';

/** RFC 3394: AES key wrap. */
const WRAPS: Readonly<Record<string, { name: string; keyLength: number }>> = {
  '2.16.840.1.101.3.4.1.5': { name: 'id-aes128-wrap', keyLength: 16 },
  '2.16.840.1.101.3.4.1.25': { name: 'id-aes192-wrap', keyLength: 24 },
  '2.16.840.1.101.3.4.1.45': { name: 'id-aes256-wrap', keyLength: 32 },
};
const AES256_WRAP = '2.16.840.1.101.3.4.1.45';
/**
 * The initial value that RFC 3394 defines. Unwrapping checks for it, so a wrong key encryption key
 * causes an error instead of a wrong content key.
 */
const WRAP_IV = Buffer.alloc(8, 0xa6);

/**
 * Derives the key that encrypts the content key. `wrap` is DER of the AlgorithmIdentifier of the key wrap, which is part of the
 * derivation's input.
 */
function deriveKek(secret: Uint8Array, hash: HashName, wrap: Uint8Array, ukm: Uint8Array | undefined) {
  const [oid] = childrenOf(readWhole(wrap, Tag.sequence));
  const cipher = WRAPS[oidOf(expectTag(oid, Tag.oid))];
  if (!cipher) throw new BerError('The key was wrapped in an unknown way');
  // The derivation's input includes the key length in bits as four big-endian bytes: 32 bytes
  // become 256, or 00 00 01 00.
  const bits = Buffer.alloc(4);
  bits.writeUInt32BE(cipher.keyLength * 8);
  const info = derSequence(
    wrap,
    ...(ukm ? [der(constructedContextTag(0), derOctets(ukm))] : []),
    der(constructedContextTag(2), derOctets(bits)),
  );
  // Each block hashes the secret, a 32-bit counter that starts at 1, and `info`, in this order.
  // Two blocks are enough for every entry in `WRAPS`: even SHA-1 gives 2 × 20 = 40 bytes, of which
  // AES-256 takes the first 32.
  const blocks = [1, 2].map((n) => hashBytes(hash, secret, Uint8Array.of(0, 0, 0, n), info));
  return { name: cipher.name, kek: concatBytes(...blocks).subarray(0, cipher.keyLength) };
}

export function agreeWithEc({ spki }: PublicKey, key: Uint8Array): KeyAgreement {
  const recipient = nodePublicKey(spki);
  const { namedCurve = '' } = recipient.asymmetricKeyDetails ?? {};
  // Diffie-Hellman needs both keys on one curve, so the new pair takes the recipient's. Its
  // private half is not returned: the recipient repeats the calculation with the public half in
  // `sender`.
  const sender = generateKeyPairSync('ec', { namedCurve });
  const secret = diffieHellman({ privateKey: sender.privateKey, publicKey: recipient });
  const wrap = derSequence(derOid(AES256_WRAP));
  const { name, kek } = deriveKek(secret, SCHEMES[SHA256_SCHEME]!, wrap, undefined);
  // The second field of a SubjectPublicKeyInfo is the BIT STRING with the public point. `sender`
  // repeats it after an algorithm that names no curve, which `openEcAgreement` takes from the
  // certificate.
  const [, bits] = childrenOf(readBer(sender.publicKey.export({ format: 'der', type: 'spki' })));
  const cipher = createCipheriv(name, kek, WRAP_IV);
  return {
    algorithm: derSequence(derOid(SHA256_SCHEME), wrap),
    encryptedKey: concatBytes(cipher.update(key), cipher.final()),
    sender: concatBytes(derSequence(derOid(NodeKeyOid.ec)), bits!.raw),
  };
}

export function openEcAgreement(holder: KeyHolder, received: ReceivedAgreement): Uint8Array {
  const { algorithm, encryptedKey, sender, ukm } = received;
  const hash = SCHEMES[algorithm.oid];
  if (!hash || !algorithm.parameters) throw new UnknownEncryption(algorithm.oid);
  const privateKey = privateKeyObject(holder, 'ec');
  // The sender's public key may omit its curve. Both keys are on the same curve, so take it from the recipient's.
  const [own] = childrenOf(readWhole(holder.certificate.spki, Tag.sequence));
  const [, bits] = childrenOf(sender);
  // Joins the algorithm field of the holder's certificate, including the curve, with the sender's
  // point to form a complete SubjectPublicKeyInfo.
  const publicKey = nodePublicKey(derSequence(own!.raw, expectTag(bits, Tag.bitString).raw));
  const secret = diffieHellman({ privateKey, publicKey });
  // The parameters of the agreement algorithm are the key wrap's AlgorithmIdentifier. They enter
  // the derivation as received, because a different encoding would give a different key.
  const { name, kek } = deriveKek(secret, hash, algorithm.parameters, ukm);
  const cipher = createDecipheriv(name, kek, WRAP_IV);
  return concatBytes(cipher.update(encryptedKey), cipher.final());
}
