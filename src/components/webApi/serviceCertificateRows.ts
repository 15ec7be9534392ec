/*
 * Turns a certificate into pairs of label and text for display.
 */
import { longTime } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import { detailRows } from '../certificateViews/detailRows';

/**
 * A missing name leaves an empty text, but a missing expiry date leaves out its row.
 */
export const serviceCertificateRows = (certificate: PkiItem): readonly (readonly [string, string])[] => [
  ['Имя владельца', certificate.subjectFriendlyName ?? ''],
  ['Имя издателя', certificate.issuerFriendlyName ?? ''],
  ...(certificate.notAfter ? [['Действителен до', longTime(certificate.notAfter)] as const] : []),
  ...detailRows(certificate),
];
