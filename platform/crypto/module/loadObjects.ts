import { readObjects } from '../x509/pem';
import { Certificate } from './certificate';
import { CRL } from './crl';

const IS_WANTED = /(CERTIFICATE|CRL)$/;

/**
 * Returns the certificates and CRLs in a file, in their order. Skips keys, requests and damaged objects, but throws if
 * `readObjects` cannot read the file. `onDamaged` is called for each damaged object with the PEM label of a certificate or CRL.
 * Without a label, the object may as well be a key.
 */
export function loadObjects(bytes: Uint8Array, onDamaged = () => {}): (Certificate | CRL)[] {
  const passOver = (label: string) => IS_WANTED.test(label) && onDamaged();
  return readObjects(bytes, passOver).flatMap(({ label, der }) => {
    for (const kind of [Certificate, CRL]) {
      try {
        return [kind.import(der)];
      } catch {
        // Not this kind of object: try the other one.
      }
    }
    passOver(label);
    return [];
  });
}
