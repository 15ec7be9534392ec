import { readObjects } from '../x509/pem';
import { Certificate } from './certificate';
import { CRL } from './crl';

const IS_WANTED = /(CERTIFICATE|CRL)$/;

/**
 * The certificates and revocation lists in a file's bytes, in their order; keys and requests between them are passed over. So are
 * damaged ones, and `onDamaged` hears of each.
 */
export function loadObjects(bytes: Uint8Array, onDamaged = () => {}): (Certificate | CRL)[] {
  const passOver = (label: string) => IS_WANTED.test(label) && onDamaged();
  return readObjects(bytes, passOver).flatMap(({ label, der }) => {
    for (const kind of [Certificate, CRL]) {
      try {
        return [kind.import(der)];
      } catch {
        // The object is of the other kind.
      }
    }
    passOver(label);
    return [];
  });
}
