/*
 * Shows the current list of letters in a table and turns the table's events into store actions.
 * The key of the shown list leads to its question, and the question to the account, its folders
 * and the rows to load. The store holds selection and ticks as numbers while the table works with
 * strings, so ids are converted in both directions.
 */
import { useCallback, useEffect, useMemo } from 'react';
import { openMessage } from '../../../store/mail/letters/openMessage';
import { selectIsLetterBesideList } from '../../../store/mail/letters/signDetails';
import {
  BY_DATE,
  selectLetterOrder,
  selectListQuery,
  selectShowsRecipients,
} from '../../../store/mail/list/listQuery';
import { loadFirstPages, loadRowsInView } from '../../../store/mail/list/loadRows';
import { selectLetter, showLetter } from '../../../store/mail/list/showLetter';
import { tickAll } from '../../../store/mail/list/tickAll';
import { tickRange } from '../../../store/mail/list/tickRange';
import { messagesActions, selectShownList } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE, REPORTS, SAVED, shownListKey } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { MailMessage } from '../../../types/mailMessage';
import { DataTable } from '../../common/table/DataTable';
import type { RowPlace } from '../../common/table/useCursor';
import { theme } from '../../theme/theme';
import { DeletionConsent } from './DeletionConsent';
import { letterColumns } from './letterColumns';
import { LetterListStyles } from './LetterListStyles';
import { NoLetters } from './NoLetters';

/**
 * Row height without a panel beside the list. With a panel, `TALL_ROW` replaces it, because the
 * rows then have three lines.
 */
const ROW = 52;
const { letterRow: TALL_ROW } = theme.look.size;

const idOf = ({ id }: MailMessage): string => `${id}`;
/**
 * Leaves a missing id undefined, because `Number(undefined)` would be NaN: index 4 with id "17"
 * gives 17, and without an id only the index tells the place.
 */
const placeOf = ({ index, id }: RowPlace) => ({ index, id: id === undefined ? undefined : Number(id) });

/** List of the letters in a folder, or of search results. Rows are loaded when they scroll into view. */
export function MessageList() {
  const dispatch = useAppDispatch();
  const list = useAppSelector(selectShownList);
  const key = useAppSelector(({ messages }) => shownListKey(messages));
  const question = useAppSelector((state) => selectListQuery(state, key));
  const order = useAppSelector(selectLetterOrder);
  const isPanelShown = useAppSelector(selectIsLetterBesideList);
  const selectedMessageId = useAppSelector(({ messages }) => messages.selectedMessageId);
  const checkedMessagesIds = useAppSelector(({ messages }) => messages.checkedMessagesIds);
  const folders = useAppSelector(({ messages }) => messages.folders[question.accountId]);
  // Undefined while the folders are not loaded or if the id is not among them, so `isSent` is then
  // false.
  const flagsOf = (folderId: number) => folders?.find(({ id }) => id === folderId)?.parsedFlags;
  const isSent = useAppSelector(({ messages }) => Boolean(flagsOf(messages.selectedFolderId)?.SentMail));
  const showsRecipients = useAppSelector((state) => selectShowsRecipients(state, key));
  // These two lists ignore `order`: they are sorted by date and get no `onSort`.
  const canSort = key !== SAVED && key !== REPORTS;

  const { isGrouped, hideReports } = question;
  // Must stay above the next effect. React runs effects in the order of their declaration, so on
  // mount the lists are stale before the first pages are requested.
  useEffect(() => {
    // The rows may have been loaded with other settings. They stay visible until the new ones are loaded.
    dispatch(messagesActions.markListsStale(undefined));
  }, [dispatch, isGrouped, hideReports, order]);
  // Requests nothing until the folders of the account are there, and runs again when they are
  // replaced.
  useEffect(() => {
    if (folders) void dispatch(loadFirstPages());
  }, [dispatch, folders]);

  const columns = useMemo(() => letterColumns({ showsRecipients, isSent }), [showsRecipients, isSent]);
  // `length` counts the whole list, loaded or not. For a row that is not loaded yet, `at` returns
  // undefined.
  const rows = useMemo(
    () => ({ length: list?.count ?? 0, at: (index: number) => list?.rows[index] }),
    [list],
  );
  const ticked = useMemo(() => checkedMessagesIds.map(String), [checkedMessagesIds]);
  const onView = useCallback(
    (first: number, last: number) => void dispatch(loadRowsInView(question, first, last)),
    [dispatch, question],
  );

  // The key of the table contains the account, the list and the filter, so a change of any of them
  // mounts a new table without the inner state of the old one. The filter is compared as text, so
  // an equal filter in a new object keeps the table.
  return (
    <LetterListStyles>
      <DataTable
        key={[question.accountId, key, JSON.stringify(question.search?.filter)].join(' ')}
        name="letters"
        label="Письма"
        columns={columns}
        isBesidePanel={isPanelShown}
        rowHeight={isPanelShown ? TALL_ROW : ROW}
        rows={rows}
        idOf={idOf}
        sort={canSort ? order : BY_DATE}
        onSort={
          canSort ? (data) => dispatch(userActions.changeSortParams({ index: MAIL_ROUTE, data })) : undefined
        }
        selectedId={selectedMessageId ? `${selectedMessageId}` : undefined}
        staysInPlace
        onSelect={(letter) => dispatch(selectLetter(letter))}
        onClick={(letter) => dispatch(showLetter(letter))}
        onOpen={(letter) => dispatch(openMessage(letter))}
        ticked={ticked}
        onTick={(ids) => dispatch(messagesActions.setCheckedMessages(ids.map(Number)))}
        onTickAll={() => void dispatch(tickAll())}
        onTickRange={(from, to, isTicked) => void dispatch(tickRange(placeOf(from), placeOf(to), isTicked))}
        isLoading={!list}
        onView={onView}
        empty={<NoLetters accountId={question.accountId} isFiltered={key === 'filtered'} />}
      />
      <DeletionConsent />
    </LetterListStyles>
  );
}
