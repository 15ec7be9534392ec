import type { PrivateKey } from '../keys/privateKey';

/** Throws `WrongPasswordError` when the password does not open it. */
export function openEncryptedPkcs8(_der: Uint8Array, _password: string): PrivateKey {
  throw new Error('not written yet');
}

export function buildEncryptedPkcs8(_key: PrivateKey, _password: string): Uint8Array {
  throw new Error('not written yet');
}
