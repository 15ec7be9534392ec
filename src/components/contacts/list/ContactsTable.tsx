import { useMemo } from 'react';
import { withWidths, widthsOf } from '../../../store/contacts/columns';
import { CONTACTS_ROUTE, selectSortedContacts } from '../../../store/contacts/contactLists';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import { viewContact } from '../../../store/contacts/contactTabs';
import { saveColumns } from '../../../store/contacts/tableLayout';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { SortParams } from '../../../store/user/userState';
import { DataTable } from '../../common/table/DataTable';
import { useSelectedRow } from '../../common/table/useSelectedRow';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { contactColumns } from './contactColumns';

const BY_NAME: SortParams = { sortBy: 'name', sortDirection: 'ASC' };

export function ContactsTable() {
  const dispatch = useAppDispatch();
  const { contacts, ids } = useAppSelector(selectSortedContacts);
  const sort = useAppSelector(({ user }) => user.sortParams[CONTACTS_ROUTE] ?? BY_NAME);
  const { columnsSettings, selectedContactId, checkedContactsIds, isContactsLoading, place } = useAppSelector(
    (state) => state.contacts,
  );
  const columns = useMemo(() => contactColumns(columnsSettings), [columnsSettings]);
  const select = (id: string): void => void dispatch(contactsActions.setSelectedContactId(id));
  useSelectedRow(ids, selectedContactId, select);
  return (
    <DataTable
      name="contacts"
      label="Контакты"
      columns={columns}
      rows={contacts}
      idOf={({ id }) => id}
      widths={widthsOf(columnsSettings)}
      onWidths={(widths) => dispatch(saveColumns(withWidths(columnsSettings, widths)))}
      sort={sort}
      onSort={(data) => dispatch(userActions.changeSortParams({ index: CONTACTS_ROUTE, data }))}
      selectedId={selectedContactId}
      onSelect={({ id }) => select(id)}
      onOpen={({ id }) => dispatch(viewContact(id))}
      ticked={checkedContactsIds}
      onTick={(ticked) => dispatch(contactsActions.setCheckedContactsIds(ticked))}
      isLoading={isContactsLoading}
      empty={<EmptyTabPlaceholder tab={place.kind === 'basket' ? 'contactsBasket' : 'contacts'} />}
    />
  );
}
