import { NameProperties, OIDs } from '../../../constants/certificateNames';
import { getPairWithValues } from '../../../shared/certificates/certificateNames';
import { longTime } from '../../../shared/text/dates';
import type { PkiItem } from '../../../types/pkiItem';

type Row = readonly [label: string, value: string];

export const algorithmName = (oid = ''): string => (Object.hasOwn(OIDs, oid) ? OIDs[oid]! : '');

/**
 * Returns the parts of the owner's name in reverse order, because certificates usually store the most specific one last. Parts
 * without a label are left out.
 */
export const ownerRows = ({ subjectName = '' }: PkiItem = {}): readonly Row[] =>
  getPairWithValues(subjectName.split(/\r?\n/).toReversed(), NameProperties);

/** Also returns rows without a value, so that certificates can be compared line by line. */
export const certificateRows = (
  certificate: PkiItem = {},
  digestOid = certificate.signatureDigestAlgorithm,
): readonly Row[] => [
  ['Действителен с', longTime(certificate.notBefore)],
  ['Действителен по', longTime(certificate.notAfter)],
  ['Серийный номер', certificate.serial ?? ''],
  ['Алгоритм подписи', algorithmName(certificate.signatureAlgorithm)],
  ['Алгоритм открытого ключа', algorithmName(certificate.publicKeyAlgorithm)],
  ['Хэш-алгоритм подписи', algorithmName(digestOid)],
  ['Отпечаток', certificate.hash ?? ''],
];
