/*
 * Offers a searchable, sortable list of personal certificates from which at most one is chosen.
 * The choice belongs to the caller: `chosen` comes in, `choose` reports a click, and the tick is
 * worked out again on each render. The search text filters the list from the store before it
 * reaches the table. A new choice goes through useInvalidCertificateQuestion first, while clearing
 * the choice does not.
 */
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { isSameCertificate } from '../../shared/certificates/certificateLists';
import { ownerDetail } from '../../shared/certificates/certificateNames';
import { textFinder } from '../../shared/text/foldText';
import { selectPersonalCertificatesForTrustedService } from '../../store/certificates/lists';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateLines } from '../certificateViews/CertificateLines';
import { SearchField } from '../common/fields/SearchField';
import type { FieldColumn } from '../common/table/column';
import { DataTable } from '../common/table/DataTable';
import { useInvalidCertificateQuestion } from '../documents/sign/useInvalidCertificateQuestion';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';

/**
 * The height is limited so that the dialog does not grow with the number of certificates. In a
 * window 600 pixels high, 55vh gives 330 pixels, which is used instead of 400. The negative
 * margins widen the list by 24 pixels on each side.
 */
const List = styled('div')({
  display: 'flex',
  flexDirection: 'column',
  height: 400,
  maxHeight: '55vh',
  margin: '16px -24px 0',
});

const COLUMNS: readonly FieldColumn<PkiItem>[] = [
  {
    id: 'subjectFriendlyName',
    title: 'Владелец сертификата',
    share: 1,
    cell: (certificate) => <CertificateLines certificate={certificate} />,
  },
];
/**
 * Relies on each listed certificate having an `id`; the assertion does not check this at run time.
 */
const idOf = ({ id }: PkiItem): string => id!;
/** Key of the table's sort order in `sortParams`. */
const TABLE = 'addTrustedServiceTable';

interface TrustedServiceSignCertificateTableProps {
  readonly chosen: PkiItem | undefined;
  /** Called with undefined if the user clicks the chosen certificate again. */
  readonly choose: (certificate: PkiItem | undefined) => void;
}

/** Lists the user's own certificates, to choose the one that signs for a web service. */
export function TrustedServiceSignCertificateTable({
  chosen,
  choose,
}: TrustedServiceSignCertificateTableProps) {
  const dispatch = useAppDispatch();
  const all = useAppSelector(selectPersonalCertificatesForTrustedService);
  // The sort order lives in the store and outlasts this component, while the search text below is
  // local and starts empty on each mount.
  const sort = useAppSelector(({ user }) => user.sortParams[TABLE]);
  const [text, setText] = useState('');
  // `ask` wraps the caller's `choose`. The `question` element has to stay in the markup below,
  // otherwise the user could not see or answer what the hook asks.
  const { choose: ask, question } = useInvalidCertificateQuestion(choose);
  const holds = textFinder(text);
  // A chosen certificate that does not match the search loses its row and its tick, but it remains
  // chosen, since filtering never calls `choose`.
  const found = all.filter((one) => holds(one.subjectFriendlyName, ownerDetail(one)));
  // Uses isSameCertificate, not object identity, because `chosen` comes from the caller and need
  // not be the same object as the one in the list.
  const isChosen = (certificate: PkiItem): boolean =>
    chosen !== undefined && isSameCertificate(certificate, chosen);
  return (
    <>
      {/* Space for the focus ring. */}
      <div style={{ paddingTop: 4 }}>
        <SearchField autoFocus value={text} onChange={setText} placeholder="Укажите личный сертификат" />
      </div>
      <List>
        <DataTable
          name={TABLE}
          label="Сертификаты"
          columns={COLUMNS}
          rows={found}
          idOf={idOf}
          rowHeight={72}
          sort={sort}
          onSort={(data) => dispatch(userActions.changeSortParams({ index: TABLE, data }))}
          ticked={found.filter(isChosen).map(idOf)}
          onPick={(certificate) => (isChosen(certificate) ? choose(undefined) : ask(certificate))}
          empty={<EmptyTabPlaceholder tab="chooseCertificates" rightPanel />}
        />
      </List>
      {question}
    </>
  );
}
