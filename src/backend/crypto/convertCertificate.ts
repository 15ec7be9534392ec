import type { ErrorMsg } from '../../types/errors';
import type { ConversionResult, ConversionType } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { logger } from '../journal';
import { certStore } from '../singletons';
import { convertCertificateToPkiItem } from './pkiItems';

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
  const errorMsgs = outcomes.flatMap((outcome): ErrorMsg[] => {
    if (outcome.status === 'fulfilled') return [];
    const title = 'Не удалось конвертировать сертификат ';
    const record = asErrorMsg(outcome.reason, 'convertCertificate', { title });
    return [{ ...record, service: 'Сертификаты', operation: 'Получение' }];
  });
  for (const record of errorMsgs) logger.error(record);
  return {
    data: outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? [outcome.value] : [])),
    errorMsgs,
  };
}
