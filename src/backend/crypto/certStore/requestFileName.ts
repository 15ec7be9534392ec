import { timestampOf } from '../../../shared/timestampOf';
import type { PkiItem } from '../../../types/pkiItem';

const ALGORITHM_NAMES: Readonly<Record<string, string>> = {
  '1.2.643.7.1.1.1.1': 'zode2012-256',
  '1.2.643.7.1.1.1.2': 'zode2012-512',
};

const FORBIDDEN = process.platform === 'win32' ? /[/\\?%*:|"<>\p{Cc}]/gu : /[/\\:\p{Cc}]/gu;
/** Four bytes each still fit into the name of a file. */
const MAX_LETTERS = 48;

/** Names the file of a request after the certificate that was made with it: owner, kind of key, local time. */
export function requestFileName(
  certificate: Pick<PkiItem, 'subjectName' | 'publicKeyAlgorithm' | 'notBefore'>,
): string {
  const commonName = /^CN=(.*)$/m.exec(certificate.subjectName ?? '')?.[1]?.trim() ?? '';
  const algorithm = ALGORITHM_NAMES[certificate.publicKeyAlgorithm ?? ''];
  const time = timestampOf(certificate.notBefore);
  const owner = Array.from(commonName).slice(0, MAX_LETTERS).join('');
  return `${owner}_${algorithm}_${time}.req`.replace(FORBIDDEN, '-');
}
