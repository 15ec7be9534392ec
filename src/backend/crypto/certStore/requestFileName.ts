import { timestampOf } from '../../../shared/text/timestampOf';
import type { PkiItem } from '../../../types/pkiItem';
import { firstBytes } from '../../files/plainNames';

const ALGORITHM_NAMES: Readonly<Record<string, string>> = {
  '1.2.643.7.1.1.1.1': 'zode2012-256',
  '1.2.643.7.1.1.1.2': 'zode2012-512',
};

const FORBIDDEN = process.platform === 'win32' ? /[/\\?%*:|"<>\p{Cc}]/gu : /[/\\:\p{Cc}]/gu;
/**
 * File systems allow 255 bytes for the whole file name, which also contains the key type and the time. Common names of up to 64
 * characters are not cut, because long company names may differ only at the end.
 */
const MAX_OWNER_BYTES = 200;

/**
 * Returns the file name of a certificate request: owner, key type and local time. `certificate` is its placeholder in the store.
 */
export function requestFileName(
  certificate: Pick<PkiItem, 'subjectName' | 'publicKeyAlgorithm' | 'notBefore'>,
): string {
  const commonName = /^CN=(.*)$/m.exec(certificate.subjectName ?? '')?.[1]?.trim() ?? '';
  const algorithm = ALGORITHM_NAMES[certificate.publicKeyAlgorithm ?? ''];
  const time = timestampOf(certificate.notBefore);
  const owner = firstBytes(commonName, MAX_OWNER_BYTES);
  return `${owner}_${algorithm}_${time}.req`.replace(FORBIDDEN, '-');
}
