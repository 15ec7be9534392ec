import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pki } from '../../../platform/crypto';
import { DEFAULT_REQUESTS_DIR } from '../../constants/paths';

/** Returns the path of the request for the key of this certificate. The user may have renamed the file. */
export async function findRequestFile(certificate: pki.Certificate): Promise<string> {
  for (const name of await readdir(DEFAULT_REQUESTS_DIR)) {
    const path = join(DEFAULT_REQUESTS_DIR, name);
    try {
      if (pki.CertificationRequest.isForKeyOf(certificate, await readFile(path))) return path;
    } catch {
      // The file is damaged or no request.
    }
  }
  throw new Error(`Нет файла запроса для ключа сертификата «${certificate.subjectFriendlyName}»`);
}
