import { expectBytes } from '../bytes';
import { curveEngine } from './curveEngine';
import type { Curve } from './curves';
import { kdfTree } from './derive';
import { hashBytes } from './hash';

export interface Agreement {
  readonly curve: Curve;
  readonly privateKey: Uint8Array;
  readonly publicKey: Uint8Array;
}

/**
 * R 50.1.113-2016, 4.3 (VKO): computes the key that both sides share. `ukm` is a little-endian number; 0 counts as 1. Throws
 * for invalid keys, because the result for a crafted public key could reveal parts of the private key.
 */
export function agreeKey(
  p: Agreement & { ukm: Uint8Array; hash: 'zode94' | 'zode256' | 'zode512' },
): Uint8Array {
  const { curve, privateKey, publicKey } = p;
  expectBytes(privateKey, curve.size, 'private key');
  expectBytes(publicKey, 2 * curve.size, 'public key');
  if (p.ukm.length > curve.size) throw new TypeError(`ukm: at most ${curve.size} bytes expected`);
  const factor = p.ukm.some((byte) => byte !== 0) ? p.ukm : Uint8Array.of(1);
  const point = curveEngine(curve.numbers).agree(privateKey, publicKey, factor);
  if (!point) throw new RangeError('The keys do not fit each other or are out of range');
  const key = hashBytes(p.hash, point);
  point.fill(0);
  return key;
}

/** RFC 9189, 8.3.1 (KEG): returns 64 bytes, the MAC key followed by the cipher key. `ukm` has 32 bytes. */
export function keg(p: Agreement & { ukm: Uint8Array }): Uint8Array {
  expectBytes(p.ukm, 32, 'ukm');
  // KEG reads this number as big-endian, but `agreeKey` as little-endian
  const ukm = Uint8Array.from(p.ukm.subarray(0, 16)).reverse();
  if (p.curve.size === 64) return agreeKey({ ...p, ukm, hash: 'zode512' });
  const key = agreeKey({ ...p, ukm, hash: 'zode256' });
  const keys = kdfTree(key, new TextEncoder().encode('kdf tree'), p.ukm.subarray(16, 24), 64);
  key.fill(0);
  return keys;
}
