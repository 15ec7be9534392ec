import type { Curve } from './curves';
import { kdfTree } from './derive';
import { hashBytes } from './hash';
import { multiplyPoint } from './zodeSignature';
import { expectBytes, toHex } from '../bytes';

export interface Agreement {
  readonly curve: Curve;
  readonly privateKey: Uint8Array;
  readonly publicKey: Uint8Array;
}

const littleEndian = (bytes: Uint8Array): bigint => BigInt(`0x${toHex(Uint8Array.from(bytes).reverse())}`);

/** R 50.1.113-2016, 4.3 (VKO): the key that both sides reach; `ukm` is a little-endian number. */
export function agreeKey(
  p: Agreement & { ukm: Uint8Array; hash: 'zode94' | 'zode256' | 'zode512' },
): Uint8Array {
  const { q, cofactor } = p.curve.numbers;
  const scalar = (BigInt(cofactor) * (littleEndian(p.ukm) || 1n) * littleEndian(p.privateKey)) % q;
  return hashBytes(p.hash, multiplyPoint(p.curve, p.publicKey, scalar));
}

/** RFC 9337 and 9189 (KEG): 64 bytes, the key of the MAC and then that of the cipher, from a `ukm` of 32. */
export function keg(p: Agreement & { ukm: Uint8Array }): Uint8Array {
  expectBytes(p.ukm, 32, 'ukm');
  const ukm = Uint8Array.from(p.ukm.subarray(0, 16)).reverse();
  if (p.curve.size === 64) return agreeKey({ ...p, ukm, hash: 'zode512' });
  const key = agreeKey({ ...p, ukm, hash: 'zode256' });
  return kdfTree(key, new TextEncoder().encode('kdf tree'), p.ukm.subarray(16, 24), 64);
}
