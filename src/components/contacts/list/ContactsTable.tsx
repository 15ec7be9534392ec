/*
 * Renders the sorted contacts of the store in a DataTable and turns the table's events back into
 * store actions. A ResizeObserver feeds the width of the wrapper into state; beside the panel,
 * that width decides how many columns are shown and whether the stored column widths can be used.
 * Sorting, selection, ticks and widths live in the store, so the measured width is the one piece
 * of state held here. Clicks and the useSelectedRow hook select through the same function.
 */
import { useCallback, useMemo, useState } from 'react';
import { withWidths, widthsOf } from '../../../store/contacts/columns';
import { CONTACTS_ROUTE, selectSortedContacts } from '../../../store/contacts/contactLists';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import { openContact } from '../../../store/contacts/contactTabs';
import { saveColumns } from '../../../store/contacts/tableLayout';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { saveColumnWidths } from '../../../store/user/columnWidths';
import { userActions } from '../../../store/user/userSlice';
import type { ColumnWidths, SortParams } from '../../../store/user/userState';
import { SideBySide } from '../../common/layout';
import { columnsInRoom, columnTemplate } from '../../common/table/column';
import { DataTable } from '../../common/table/DataTable';
import { useSelectedRow } from '../../common/table/useSelectedRow';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { theme } from '../../theme/theme';
import { contactColumns } from './contactColumns';

/**
 * Applies until the user state holds sort parameters for the contacts route.
 */
const BY_NAME: SortParams = { sortBy: 'name', sortDirection: 'ASC' };

const SCROLLBAR = theme.look.size.scrollbar;
/**
 * Key of the widths in user.columnWidths. Widths already stored under it are no longer found if it
 * changes.
 */
const BESIDE_PANEL = 'contacts:panel';

/** Table of contacts. Beside the panel, it leaves out the last columns if they do not fit, so that it never scrolls sideways. */
export function ContactsTable({ isBesidePanel }: { readonly isBesidePanel: boolean }) {
  const dispatch = useAppDispatch();
  const { contacts, ids } = useAppSelector(selectSortedContacts);
  const sort = useAppSelector(({ user }) => user.sortParams[CONTACTS_ROUTE] ?? BY_NAME);
  const { columnsSettings, selectedContactId, hasLetGo, checkedContactsIds, isContactsLoading, place } =
    useAppSelector((state) => state.contacts);
  const [width, setWidth] = useState(0);
  // Negative until the first measurement, because width starts at 0. The checks for room > 0 below
  // rely on this to treat the room as unknown.
  const room = width - SCROLLBAR;
  // A ref callback with no dependencies keeps its identity, so React does not detach it and build
  // a new observer on each render. React calls the returned function when the element goes away.
  const measure = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    // The width of a hidden tab is 0: keep the last one.
    const tell = (): void => setWidth((before) => element.clientWidth || before);
    tell();
    const observer = new ResizeObserver(tell);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  const all = useMemo(() => contactColumns(columnsSettings), [columnsSettings]);
  // Beside the panel, columns are cut from the end of the list. With unknown room, or without the
  // panel, the full list stays.
  const count = isBesidePanel && room > 0 ? columnsInRoom(all, room) : all.length;
  const columns = useMemo(() => all.slice(0, count), [all, count]);
  // Column widths that the user sets beside the panel are stored separately.
  const panelWidths = useAppSelector(({ user }) => user.columnWidths[BESIDE_PANEL]);
  const stored = isBesidePanel ? (panelWidths ?? {}) : widthsOf(columnsSettings);
  // Without the panel this is false for any widths. Widths are tested against the columns that are
  // left after the cut, not against all of them.
  const isTooWide = (widths: ColumnWidths): boolean =>
    isBesidePanel && room > 0 && columnTemplate(columns, widths).minWidth > room;
  const select = (id: string): void => void dispatch(contactsActions.setSelectedContactId(id));
  // The hook gets no ids when nothing is selected and hasLetGo is set, so it then has no row to
  // choose from.
  useSelectedRow(hasLetGo && selectedContactId === '' ? undefined : ids, selectedContactId, select);
  return (
    <SideBySide ref={measure}>
      <DataTable
        name="contacts"
        label="Контакты"
        columns={columns}
        rows={contacts}
        idOf={({ id }) => id}
        widths={isTooWide(stored) ? {} : stored}
        onWidths={(changed) => {
          // A resize that would overflow the room beside the panel is dropped before it reaches
          // the store, so the earlier widths stay.
          if (isTooWide(changed)) return;
          dispatch(
            isBesidePanel
              ? saveColumnWidths(BESIDE_PANEL, changed)
              : saveColumns(withWidths(columnsSettings, changed)),
          );
        }}
        sort={sort}
        onSort={(data) => dispatch(userActions.changeSortParams({ index: CONTACTS_ROUTE, data }))}
        selectedId={selectedContactId}
        onSelect={({ id }) => select(id)}
        onOpen={({ id }) => dispatch(openContact(id))}
        ticked={checkedContactsIds}
        onTick={(ticked) => dispatch(contactsActions.setCheckedContactsIds(ticked))}
        isLoading={isContactsLoading}
        empty={<EmptyTabPlaceholder tab={place.kind === 'basket' ? 'contactsBasket' : 'contacts'} />}
      />
    </SideBySide>
  );
}
