/*
 * Signs one text with an RSA and an EC key through Node's crypto, then checks `isSignedWith`
 * against matching and mismatched algorithms and malformed signatures.
 */
import { sign } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { TestAuthority, testWorld, type Holder } from '../test/openssl';
import { Certificate } from './certificate';
import { isSignedWith } from './values';

const data = Buffer.from('Договор');

it('checks signatures of foreign keys that stand alone', () => {
  const { rsa } = testWorld();
  const ec = new TestAuthority({ subject: '/CN=ec', key: 'ec' });
  // `ieee-p1363` puts r and s side by side, as `numberPair` expects; RSA ignores it.
  const signed = (holder: Holder) =>
    sign('sha256', data, { key: readFileSync(holder.keyFile), dsaEncoding: 'ieee-p1363' });
  const check = (holder: Holder, algorithm: string, signature = signed(holder)) =>
    isSignedWith(Certificate.import(holder.certificate), { data, signature, algorithm });

  expect(check(rsa, '1.2.840.113549.1.1.11')).toBe(true);
  expect(check(ec, '1.2.840.10045.4.3.2')).toBe(true);
  // This OID means ECDSA with SHA-384, but the signature covers a SHA-256 digest.
  expect(check(ec, '1.2.840.10045.4.3.3')).toBe(false);
  expect(check(rsa, '1.2.840.10045.4.3.2')).toBe(false);
  expect(check(ec, '1.2.840.10045.4.3.2', Buffer.alloc(64))).toBe(false);
  // Both halves are empty, so `BigInt('0x')` throws and the catch returns false.
  expect(check(ec, '1.2.840.10045.4.3.2', Buffer.alloc(0))).toBe(false);
});
