/*
 * Describes the columns of the revocation list table and puts the state of a list into words.
 * `useSectionList` takes the columns and supplies further props of the table.
 */
import { shortTime } from '../../shared/text/dates';
import { isPast } from '../../shared/text/isPast';
import type { PkiItem } from '../../types/pkiItem';
import type { FieldColumn } from '../common/table/column';
import { DataTable } from '../common/table/DataTable';
import { RowName } from '../common/table/RowName';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { CertificateRowIcon } from './CertificateRowIcon';
import { useSectionList } from './useSectionList';

/**
 * A truthy `statusCRL` decides first, and the date is not looked at. Otherwise a `nextUpdate` in
 * the past gives "expired", and a later or absent one gives "invalid".
 */
export function crlVerdict({ statusCRL, nextUpdate }: PkiItem): string {
  if (statusCRL) return 'Список отзыва действителен';
  return nextUpdate && isPast(nextUpdate)
    ? 'Срок действия списка отзыва истёк'
    : 'Список отзыва недействителен';
}

const COLUMNS: readonly FieldColumn<PkiItem>[] = [
  {
    id: 'issuerFriendlyName',
    title: 'Издатель',
    share: 0.4,
    minWidth: 180,
    // The full issuer name stands in when there is no friendly one. `namesOf` in
    // RemoveCertificateDialog falls back the same way.
    cell: (list) => (
      <RowName
        icon={
          <CertificateRowIcon category="CRL" status={Boolean(list.statusCRL)} verdict={crlVerdict(list)} />
        }
      >
        {list.issuerFriendlyName || list.issuerName}
      </RowName>
    ),
  },
  {
    id: 'lastUpdate',
    title: 'Действителен с',
    share: 0.3,
    minWidth: 170,
    isQuiet: true,
    cell: ({ lastUpdate }) => shortTime(lastUpdate),
  },
  {
    id: 'nextUpdate',
    title: 'Обновление',
    share: 0.3,
    minWidth: 170,
    isQuiet: true,
    besidePanel: false,
    cell: ({ nextUpdate }) => shortTime(nextUpdate),
  },
];

export const CrlTable = () => (
  <DataTable
    name="revocationLists"
    label="Списки отзыва"
    {...useSectionList(COLUMNS)}
    empty={<EmptyTabPlaceholder tab="CRL" />}
  />
);
