/*
 * Defines how a certificate or a request becomes a table row. Requests share the columns but are
 * handled apart in two cells: their verdict is a fixed text, and their date cell shows when they
 * were created instead of when they end.
 */
import { columnTime, shortTime } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import { ExpiryDate } from '../certificateViews/ExpiryDate';
import { OwnerName } from '../certificateViews/OwnerName';
import { verdictOf } from '../certificateViews/verdictOf';
import type { FieldColumn } from '../common/table/column';
import { RowName } from '../common/table/RowName';
import { CertificateRowIcon } from './CertificateRowIcon';
import { KeyContainerTokenIcon } from './KeyContainerTokenIcon';

/** Columns for all sections that list certificates. */
export const CERTIFICATE_COLUMNS: readonly FieldColumn<PkiItem>[] = [
  {
    id: 'subjectFriendlyName',
    title: 'Владелец сертификата',
    share: 0.45,
    minWidth: 180,
    cell: (certificate) => {
      const { category, status, isUnproven } = certificate;
      // `verdictOf` is not asked about a request, because the short-lived certificate stored with
      // it tells nothing about the request.
      const verdict = category === 'Request' ? 'Запрос создан' : verdictOf(certificate);
      return (
        <RowName icon={<CertificateRowIcon {...{ category, status, isUnproven, verdict }} />}>
          <OwnerName certificate={certificate} />
        </RowName>
      );
    },
  },
  {
    id: 'issuerFriendlyName',
    title: 'Издатель',
    share: 0.25,
    minWidth: 120,
    isQuiet: true,
    cell: ({ issuerFriendlyName }) => issuerFriendlyName,
  },
  {
    id: 'notAfter',
    title: 'Годен до',
    share: 0.2,
    minWidth: 190,
    isQuiet: true,
    besidePanel: false,
    // A request is stored with a certificate that is valid for one minute, so its end date means nothing.
    cell: ({ notBefore, notAfter, category }) =>
      category === 'Request'
        ? notBefore && `Создан ${columnTime(notBefore)}`
        : notAfter && <ExpiryDate moment={notAfter} format={shortTime} />,
  },
  {
    id: 'key',
    title: 'Ключевой контейнер',
    share: 0,
    minWidth: 170,
    besidePanel: { title: '', minWidth: 60 },
    // Only the presence of a key matters, and its value is not shown. Without one the cell stays
    // blank. The icon is 18 wide, so it still fits when the column narrows to 60 beside the panel.
    cell: ({ key }) => key && <KeyContainerTokenIcon />,
  },
];
