import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import {
  cfb28147,
  createOmac,
  ctrAcpkm,
  sboxByOid,
  sboxOid,
  type BlockCipher,
  type Direction,
  type StreamCipher,
} from '../algorithms/ciphers';
import { kdfTree } from '../algorithms/derive';
import { BerError, Tag, childrenOf, expectTag, octetStringOf, octetsOf, oidOf, readWhole } from '../asn1/ber';
import { derOctets, derOid, derSequence } from '../asn1/der';
import type { AlgorithmIdentifier } from '../x509/signed';

/** Unlike other `BerError`s, not a sign of a damaged file: this program lacks the algorithm. */
export class UnknownEncryption extends BerError {
  constructor(oid: string) {
    super(`Файл зашифрован способом, который программа не поддерживает: ${oid}`);
  }
}

export type ContentCipher = 'zode28147' | 'magma' | 'kuznyechik' | 'aes128' | 'aes192' | 'aes256';

const ZODE_28147 = '1.2.643.2.2.21';

/** Counter modes of R 34.12-2015; `withMac` marks the forms that also authenticate the content. */
const COUNTER_MODES: Readonly<Record<string, { cipher: BlockCipher; withMac: boolean }>> = {
  '1.2.643.7.1.1.5.1.1': { cipher: 'magma', withMac: false },
  '1.2.643.7.1.1.5.1.2': { cipher: 'magma', withMac: true },
  '1.2.643.7.1.1.5.2.1': { cipher: 'kuznyechik', withMac: false },
  '1.2.643.7.1.1.5.2.2': { cipher: 'kuznyechik', withMac: true },
};

/**
 * RFC 9337: the key changes every 8 KB (Magma) or 256 KB (Kuznyechik). The stored IV is half a block, followed by 8 bytes that
 * only the forms with a MAC use, to derive their keys.
 */
const COUNTER = {
  magma: { sectionSize: 1 << 13, ivLength: 4 },
  kuznyechik: { sectionSize: 1 << 18, ivLength: 8 },
} as const;
const SEED_LENGTH = 8;

interface NodeCipher {
  readonly name: string;
  readonly keyLength: number;
  readonly block: number;
}

/** Ciphers of `node:crypto`, for recipients without a ZODE key and for password-protected keys. All use CBC mode and padding. */
const NODE_CIPHERS: Readonly<Record<string, NodeCipher>> = {
  '2.16.840.1.101.3.4.1.2': { name: 'aes-128-cbc', keyLength: 16, block: 16 },
  '2.16.840.1.101.3.4.1.22': { name: 'aes-192-cbc', keyLength: 24, block: 16 },
  '2.16.840.1.101.3.4.1.42': { name: 'aes-256-cbc', keyLength: 32, block: 16 },
  '1.2.840.113549.3.7': { name: 'des-ede3-cbc', keyLength: 24, block: 8 },
};

const OIDS: Readonly<Record<ContentCipher, string>> = {
  zode28147: ZODE_28147,
  magma: '1.2.643.7.1.1.5.1.1',
  kuznyechik: '1.2.643.7.1.1.5.2.1',
  aes128: '2.16.840.1.101.3.4.1.2',
  aes192: '2.16.840.1.101.3.4.1.22',
  aes256: '2.16.840.1.101.3.4.1.42',
};

export interface NewCipher {
  readonly key: Uint8Array;
  /** DER of the AlgorithmIdentifier, with the new IV. */
  readonly algorithm: Uint8Array;
  readonly stream: StreamCipher;
  lengthOf(plainLength: number): number;
}

/** Key length of a content cipher, in bytes. */
export const contentKeyLength = (oid: string): number => NODE_CIPHERS[oid]?.keyLength ?? 32;

/** Returns a cipher for a new file. Its key is `given`, or else random. */
export function newContentCipher(cipher: ContentCipher, given?: Uint8Array): NewCipher {
  const oid = OIDS[cipher];
  const foreign = NODE_CIPHERS[oid];
  const key = given ?? new Uint8Array(randomBytes(contentKeyLength(oid)));
  const ivLength =
    foreign?.block ??
    (cipher === 'magma' || cipher === 'kuznyechik' ? COUNTER[cipher].ivLength + SEED_LENGTH : 8);
  const iv = derOctets(randomBytes(ivLength));
  const parameters =
    cipher === 'zode28147' ? derSequence(iv, derOid(sboxOid('Z'))) : foreign ? iv : derSequence(iv);
  return {
    key,
    algorithm: derSequence(derOid(oid), parameters),
    stream: startCipher({ oid, parameters }, key, 'encrypt'),
    lengthOf: (length) => (foreign ? (Math.floor(length / foreign.block) + 1) * foreign.block : length),
  };
}

/** Decrypts the content of a file. `end` throws if the content has a MAC that does not match. */
export interface ContentDecryptor {
  update(data: Uint8Array): Uint8Array;
  end(mac: Uint8Array | undefined): Uint8Array;
}

export function startDecryption(algorithm: AlgorithmIdentifier, key: Uint8Array): ContentDecryptor {
  const mode = COUNTER_MODES[algorithm.oid];
  if (!mode?.withMac) {
    const stream = startCipher(algorithm, key, 'decrypt');
    return { update: (data) => stream.update(data), end: () => stream.final() };
  }
  const { cipher } = mode;
  const { iv, seed } = counterParameters(algorithm, cipher);
  const keys = kdfTree(key, new TextEncoder().encode('kdf tree'), seed, 64);
  const { sectionSize } = COUNTER[cipher];
  const stream = ctrAcpkm({ cipher, key: keys.subarray(0, 32), iv, sectionSize });
  const omac = createOmac(cipher, keys.subarray(32));
  keys.fill(0);
  return {
    update(data) {
      const plain = stream.update(data);
      omac.update(plain);
      return plain;
    },
    end(mac) {
      const stored = mac && stream.update(mac);
      stream.final();
      if (!stored || Buffer.compare(stored, omac.digest()) !== 0) {
        throw new BerError('Зашифрованное содержимое изменено: имитовставка не сходится');
      }
      return new Uint8Array();
    },
  };
}

function counterParameters({ parameters }: AlgorithmIdentifier, cipher: BlockCipher) {
  const [value] = childrenOf(readWhole(parameters ?? new Uint8Array(), Tag.sequence));
  const bytes = octetStringOf(value);
  const { ivLength } = COUNTER[cipher];
  if (bytes.length !== ivLength + SEED_LENGTH) throw new BerError('Cipher parameters of a wrong length');
  return { iv: bytes.slice(0, ivLength), seed: bytes.slice(ivLength) };
}

function startCipher(algorithm: AlgorithmIdentifier, key: Uint8Array, direction: Direction): StreamCipher {
  const { oid, parameters = new Uint8Array() } = algorithm;
  const foreign = NODE_CIPHERS[oid];
  if (foreign) {
    const iv = octetsOf(readWhole(parameters, Tag.octetString));
    const cipher = (direction === 'encrypt' ? createCipheriv : createDecipheriv)(foreign.name, key, iv);
    return { update: (data) => cipher.update(data), final: () => cipher.final() };
  }
  const mode = COUNTER_MODES[oid];
  if (mode) {
    const { iv } = counterParameters(algorithm, mode.cipher);
    return ctrAcpkm({ cipher: mode.cipher, key, iv, sectionSize: COUNTER[mode.cipher].sectionSize });
  }
  if (oid !== ZODE_28147) throw new UnknownEncryption(oid);
  const [iv, set] = childrenOf(readWhole(parameters, Tag.sequence));
  const sbox = sboxByOid(oidOf(expectTag(set, Tag.oid)));
  if (!sbox) throw new BerError('The cipher has an unknown table of substitutions');
  return cfb28147({ key, iv: octetStringOf(iv), sbox, direction });
}
