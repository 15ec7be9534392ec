import { BerError, Tag, childrenOf, octetStringOf, readWhole } from '../asn1/ber';
import { derOctets, derSequence } from '../asn1/der';
import { encodePkcs8, parsePkcs8, type PrivateKey } from '../keys/privateKey';
import { DamagedFileError, WrongPasswordError } from './errors';
import { WorkLimit, passwordForms } from './password';
import { decryptWithPassword, encryptWithPassword } from './passwordCipher';

/**
 * Throws `WrongPasswordError`, `DamagedFileError` if the key is damaged or its encryption is not supported, or `BerError` for
 * other structures. For unsupported types of keys, throws a plain `Error`.
 */
export function openEncryptedPkcs8(der: Uint8Array, password: string): PrivateKey {
  const [algorithm, data] = childrenOf(readWhole(der, Tag.sequence));
  const encrypted = octetStringOf(data);
  const [form] = passwordForms(password);
  try {
    const plain = decryptWithPassword(algorithm, encrypted, form, new WorkLimit());
    if (plain) return parsePkcs8(plain);
  } catch (error) {
    throw error instanceof BerError ? new DamagedFileError(error) : error;
  }
  throw new WrongPasswordError();
}

export function buildEncryptedPkcs8(key: PrivateKey, password: string): Uint8Array {
  const plain = encodePkcs8(key);
  const { algorithm, data } = encryptWithPassword(plain, password, key.kind === 'zode' ? 'zode' : 'common');
  plain.fill(0);
  return derSequence(algorithm, derOctets(data));
}
