import { readObjects, readSmallFile } from '../x509/pem';
import { Certificate } from './certificate';
import { CRL } from './crl';

/** The certificates and revocation lists of a file in their order; keys and requests between them are passed over. */
export const loadObjects = (path: string): (Certificate | CRL)[] =>
  readObjects(readSmallFile(path)).flatMap(({ der }) => {
    for (const kind of [Certificate, CRL]) {
      try {
        return [kind.import(der)];
      } catch {
        // It is of another kind.
      }
    }
    return [];
  });
