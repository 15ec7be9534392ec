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

async function convertOne(item: PkiItem, type: ConversionType): Promise<PkiItem | Uint8Array> {
  if (type === 'objectTox509') return certStore.objectTox509(item);
  const { x509 = '' } = item;
  return { ...(await convertCertificateToPkiItem(certStore.x509toObject(x509), true)), x509 };
}

/**
 * Turns certificate texts into records that tell whether their chains are valid, or records into DER. One that fails
 * is missing from the data and has its error beside it.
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
    data: outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? [outcome.value] : [])),
    errorMsgs,
  };
}
