/*
 * Builds label and value pairs for the folded part of the certificate details.
 */
import { OIDs } from '../../constants/certificateNames';
import type { PkiItem } from '../../types/pkiItem';

type Row = readonly [label: string, value: string];

/**
 * An OID that is not an own key of `OIDs` gives an empty array, so spreading it adds no row
 * instead of an empty one.
 */
const algorithm = (label: string, oid = ''): Row[] => (Object.hasOwn(OIDs, oid) ? [[label, OIDs[oid]!]] : []);

/** Less important properties of a certificate, which are folded at first. */
export const detailRows = (certificate: PkiItem): readonly Row[] => [
  ['Серийный номер', certificate.serial ?? ''],
  ...algorithm('Алгоритм подписи', certificate.signatureAlgorithm),
  ...algorithm('Алгоритм открытого ключа', certificate.publicKeyAlgorithm),
  ...algorithm('Хэш-алгоритм подписи', certificate.signatureDigestAlgorithm),
  ['Отпечаток', certificate.hash ?? ''],
  ['Закрытый ключ', certificate.key ? 'Присутствует' : 'Отсутствует'],
];
