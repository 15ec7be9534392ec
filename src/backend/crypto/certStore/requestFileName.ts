import { timestampOf } from '../../../shared/text/timestampOf';
import type { PkiItem } from '../../../types/pkiItem';
import { firstBytes } from '../../files/plainNames';

const ALGORITHM_NAMES: Readonly<Record<string, string>> = {
  '1.2.643.7.1.1.1.1': 'zode2012-256',
  '1.2.643.7.1.1.1.2': 'zode2012-512',
};

const FORBIDDEN = process.platform === 'win32' ? /[/\\?%*:|"<>\p{Cc}]/gu : /[/\\:\p{Cc}]/gu;
/** File systems allow 255; the common names of long firms begin alike, and all 64 letters that one may have count. */
const MAX_OWNER_BYTES = 200;

/** Names the file of a request after the certificate that was made with it: owner, kind of key, local time. */
export function requestFileName(
  certificate: Pick<PkiItem, 'subjectName' | 'publicKeyAlgorithm' | 'notBefore'>,
): string {
  const commonName = /^CN=(.*)$/m.exec(certificate.subjectName ?? '')?.[1]?.trim() ?? '';
  const algorithm = ALGORITHM_NAMES[certificate.publicKeyAlgorithm ?? ''];
  const time = timestampOf(certificate.notBefore);
  const owner = firstBytes(commonName, MAX_OWNER_BYTES);
  return `${owner}_${algorithm}_${time}.req`.replace(FORBIDDEN, '-');
}
