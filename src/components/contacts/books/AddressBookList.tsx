/*
 * Lists the address books inside a panel and starts the work on them. Choosing a book or adding a
 * server connection closes the panel and dispatches a thunk, whereas creating, editing and
 * deleting a local book keep the panel open and use dialogs rendered here. Local books get a menu
 * of actions; books on a server get a button that asks the parent to show their settings.
 */
import { BookPlus, Settings2, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { AddressBookType } from '../../../constants/addressBooks';
import {
  chooseAddressBook,
  isSameBook,
  type NamedBook,
  selectAddressBooks,
} from '../../../store/contacts/addressBooks';
import { addCardDavBook, addLdapBook } from '../../../store/contacts/remoteBooks';
import type { BookTask } from '../../../store/contacts/saveBookOrGroup';
import { exportAddressBook } from '../../../store/contacts/vCards';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { PanelBody } from '../../common/layout';
import { MoreActionsMenu } from '../../common/actions/MoreActionsMenu';
import { PanelEntry, PanelLine, PanelList } from '../../common/panels/PanelList';
import { BookGroupDialog } from './BookGroupDialog';
import { BOOK_ICONS } from './bookIcons';
import { DeleteAddressBookDialog } from './DeleteAddressBookDialog';

interface AddressBookListProps {
  /** Closes the panel that contains this list. */
  readonly close: () => void;
  /** Shows the settings of an address book on a server. */
  readonly view: (book: NamedBook) => void;
}

/** Lists all address books to choose from, with buttons to add others. */
export function AddressBookList({ close, view }: AddressBookListProps) {
  const dispatch = useAppDispatch();
  const books = useAppSelector(selectAddressBooks);
  const chosen = useAppSelector(({ contacts }) => contacts.choosedAdressBook);
  // What the book dialog works on: a task with an id edits that book, one without an id creates a
  // new book, and undefined keeps the dialog closed.
  const [task, setTask] = useState<BookTask>();
  // The book awaiting confirmation of its deletion; undefined keeps that dialog closed.
  const [doomed, setDoomed] = useState<NamedBook>();

  // Returns a click handler, so calling it during rendering dispatches nothing. On the click the
  // panel closes first, then the thunk runs without being awaited. Use it for work that leaves the
  // panel, not for the dialogs below, whose state lives in this component.
  const leaveFor = (work: AppThunk<unknown>) => (): void => {
    close();
    dispatch(work);
  };

  // Called for local books only, so the id 0 tested below cannot belong to a book on a server.
  const menuOf = (book: NamedBook) => {
    // Kept apart from the list because it is the one action that the built-in book shares with the
    // others.
    const save = { text: 'Экспортировать', action: () => void dispatch(exportAddressBook(book)) };
    const list = [
      { text: 'Редактировать', action: () => setTask({ kind: 'book', id: book.id }) },
      save,
      { text: 'Удалить', action: () => setDoomed(book) },
    ];
    // The built-in address book cannot be edited or deleted.
    return <MoreActionsMenu list={book.id === 0 ? [save] : list} />;
  };

  // The key of an entry joins type and id, so a local book 3 and an LDAP book 3 stay distinct; the
  // id alone would not tell them apart. For the same reason the chosen book is stored as a type
  // with an id. A book that has failed to refresh shows a warning sign in place of its type's
  // icon, and a note.
  return (
    <PanelBody sx={{ px: 0 }}>
      <PanelList>
        {books.map((book) => (
          <PanelEntry
            key={`${book.type} ${book.id}`}
            icon={book.hasFailed ? TriangleAlert : BOOK_ICONS[book.type]}
            title={book.name}
            isChosen={isSameBook(book, chosen)}
            choose={leaveFor(chooseAddressBook({ type: book.type, id: book.id }))}
            notes={
              <>
                {book.serverUrl && <EllipsisText className="note">{book.serverUrl}</EllipsisText>}
                {book.hasFailed && <EllipsisText className="note">Не удалось обновить</EllipsisText>}
              </>
            }
          >
            {book.type === AddressBookType.local ? (
              menuOf(book)
            ) : (
              <AppIconButton
                title="Настройки"
                name={`Настройки: ${book.name}`}
                icon={<Settings2 />}
                clickAction={() => view(book)}
              />
            )}
          </PanelEntry>
        ))}
        <PanelLine />
        <PanelEntry
          icon={BookPlus}
          title="Добавить адресную книгу"
          choose={() => setTask({ kind: 'book' })}
        />
        <PanelEntry
          icon={BOOK_ICONS[AddressBookType.LDAP]}
          title="Добавить подключение LDAP"
          choose={leaveFor(addLdapBook())}
        />
        <PanelEntry
          icon={BOOK_ICONS[AddressBookType.cardDav]}
          title="Добавить учетную запись CardDav"
          choose={leaveFor(addCardDavBook())}
        />
      </PanelList>
      <BookGroupDialog task={task} close={() => setTask(undefined)} />
      <DeleteAddressBookDialog book={doomed} close={() => setDoomed(undefined)} />
    </PanelBody>
  );
}
