/*
 * Puts a button with the current address book into the top bar and manages the drawer that it
 * opens. The drawer has two views, the list of books and the settings of one server book, and a
 * single state value decides between them, along with the title, the back button and the actions.
 * The dialog for deletion stands beside the drawer and has its own state.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { type NamedBook, selectBookName } from '../../../store/contacts/addressBooks';
import { editRemoteBook, refreshAddressBooks } from '../../../store/contacts/remoteBooks';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { RefreshIconButton } from '../../common/actions/RefreshIconButton';
import { TopBarButton } from '../../shell/topBar/TopBarButton';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { AddressBookList } from './AddressBookList';
import { BOOK_ICONS } from './bookIcons';
import { DeleteAddressBookDialog } from './DeleteAddressBookDialog';
import { RemoteBookView } from './RemoteBookView';

/** Shows the name of the current address book. A click opens a panel to choose another. */
export function AddressBookSwitcher() {
  const dispatch = useAppDispatch();
  const name = useAppSelector(selectBookName);
  const { type } = useAppSelector(({ contacts }) => contacts.choosedAdressBook);
  // Busy as long as at least one entry remains in the list of running refreshes.
  const isRefreshing = useAppSelector(({ contacts }) => contacts.refreshing.length > 0);
  const [isOpen, setIsOpen] = useState(false);
  /** If defined, the panel shows the settings of this address book instead of the list. */
  const [viewed, setViewed] = useState<NamedBook>();
  // Kept apart from the viewed book, so cancelling the deletion leaves the settings in view.
  const [doomed, setDoomed] = useState<NamedBook>();

  const close = (): void => setIsOpen(false);
  // Starts with the list each time: closing does not clear the viewed book, so without this reset
  // the panel would reopen on the settings last seen.
  const open = (): void => {
    setViewed(undefined);
    setIsOpen(true);
  };
  const edit = (): void => {
    close();
    // The assertion holds because the edit button is rendered only while a book is viewed. Closing
    // the panel does not clear that book either.
    dispatch(editRemoteBook(viewed!));
  };

  // Actions for the list view: one button that refreshes the address books and shows when a
  // refresh is running.
  const ofList = (
    <RefreshIconButton isBusy={isRefreshing} clickAction={() => void dispatch(refreshAddressBooks())} />
  );
  // Actions for the settings view. The delete button only opens the confirmation.
  const ofBook = (
    <>
      <AppIconButton title="Редактировать" icon={<Pencil />} clickAction={edit} />
      <AppIconButton title="Удалить адресную книгу" icon={<Trash2 />} clickAction={() => setDoomed(viewed)} />
    </>
  );
  // Once the user confirms a deletion, the viewed book is cleared, so the drawer returns to the
  // list instead of showing a book that is being removed.
  return (
    <>
      <TopBarButton icon={BOOK_ICONS[type]} label={name} onClick={open} />
      <TopBarDrawer
        isOpen={isOpen}
        close={close}
        title={viewed?.name ?? 'Адресная книга'}
        back={viewed && (() => setViewed(undefined))}
        actions={viewed ? ofBook : ofList}
      >
        {viewed ? <RemoteBookView book={viewed} /> : <AddressBookList close={close} view={setViewed} />}
      </TopBarDrawer>
      <DeleteAddressBookDialog
        book={doomed}
        close={() => setDoomed(undefined)}
        onDelete={() => setViewed(undefined)}
      />
    </>
  );
}
