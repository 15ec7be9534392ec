import { cms, membersOf, type pki } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import type { ConversionResult, ConversionType } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { report } from '../report';
import { certStore } from '../singletons';
import { convertCertificateToPkiItem } from './pkiItems';

const CONVERSION = {
  functionName: 'convertCertificate',
  title: 'Не удалось конвертировать сертификат ',
  service: SECTION.certificates,
  operation: 'Получение',
};

/** Reads certificates from Base64. In a directory, this may also be a signed message that contains them (RFC 2798, 2.8). */
export async function certificatesIn(text: string): Promise<pki.Certificate[]> {
  try {
    return [certStore.x509toObject(text)];
  } catch (error) {
    const message = new cms.SignedData();
    const bytes = Buffer.from(text, 'base64');
    const isRead = await new Promise<boolean>((resolve) =>
      message.importAsync(bytes, undefined, (fault) => resolve(fault === null)),
    );
    if (!isRead) throw error;
    return membersOf(message.certificates()).filter(({ isCA }) => !isCA);
  }
}

async function convertOne(item: PkiItem, type: ConversionType): Promise<(PkiItem | Uint8Array)[]> {
  if (type === 'objectTox509') return [certStore.objectTox509(item)];
  const certificates = await certificatesIn(item.x509 ?? '');
  return Promise.all(certificates.map((certificate) => convertCertificateToPkiItem(certificate, true)));
}

/**
 * Turns certificate texts into records with a verdict, or records into DER. A certificate that fails is missing from `data` and
 * reported in `errorMsgs`.
 */
export async function convertCertificate(
  data: readonly PkiItem[],
  type: ConversionType,
): Promise<ConversionResult> {
  const outcomes = await Promise.allSettled(data.map((item) => convertOne(item, type)));
  const errorMsgs = outcomes.flatMap((outcome) =>
    outcome.status === 'rejected' ? report(outcome.reason, CONVERSION) : [],
  );
  return {
    data: outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? outcome.value : [])),
    errorMsgs,
  };
}
