import { readObjects } from '../x509/pem';
import { Certificate } from './certificate';
import { CRL } from './crl';

/** The certificates and revocation lists in a file's bytes, in their order; keys and requests between them are passed over. */
export const loadObjects = (bytes: Uint8Array): (Certificate | CRL)[] =>
  readObjects(bytes).flatMap(({ der }) => {
    for (const kind of [Certificate, CRL]) {
      try {
        return [kind.import(der)];
      } catch {
        // The object is of the other kind.
      }
    }
    return [];
  });
