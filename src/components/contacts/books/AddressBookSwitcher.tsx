import { BookPlus, BookUser, FolderTree, RefreshCw, ServerCog, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { AddressBookType } from '../../../constants/addressBooks';
import {
  chooseAddressBook,
  isSameBook,
  type NamedBook,
  selectAddressBooks,
  selectBookName,
} from '../../../store/contacts/addressBooks';
import { loadAllAddressBooks } from '../../../store/contacts/loadContacts';
import type { BookTask } from '../../../store/contacts/saveBookOrGroup';
import { exportAddressBook } from '../../../store/contacts/vCards';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/AppIconButton';
import { CutText } from '../../common/CutText';
import { PanelBody } from '../../common/layout';
import { MoreActionsMenu } from '../../common/MoreActionsMenu';
import { PanelEntry, PanelList } from '../../common/PanelList';
import { TopBarButton } from '../../shell/topBar/TopBarButton';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { BookGroupDialog } from './BookGroupDialog';
import { DeleteBookDialog } from './DeleteBookDialog';

const { local, LDAP, cardDav } = AddressBookType;
const ICONS = { [local]: BookUser, [LDAP]: FolderTree, [cardDav]: ServerCog };

/** Which address book is on the screen, and all others to choose from. */
export function AddressBookSwitcher() {
  const dispatch = useAppDispatch();
  const books = useAppSelector(selectAddressBooks);
  const name = useAppSelector(selectBookName);
  const chosen = useAppSelector(({ contacts }) => contacts.choosedAdressBook);
  const [isOpen, setIsOpen] = useState(false);
  const [task, setTask] = useState<BookTask>();
  const [doomed, setDoomed] = useState<NamedBook>();

  const menuOf = (book: NamedBook) => {
    const save = { text: 'Экспортировать', action: () => void dispatch(exportAddressBook(book)) };
    const isBuiltIn = book.id === 0;
    const list = [
      { text: 'Редактировать', action: () => setTask({ kind: 'book', id: book.id }) },
      save,
      { text: 'Удалить', action: () => setDoomed(book) },
    ];
    return <MoreActionsMenu list={isBuiltIn ? [save] : list} />;
  };

  return (
    <>
      <TopBarButton icon={ICONS[chosen.type]} label={name} onClick={() => setIsOpen(true)} />
      <TopBarDrawer
        isOpen={isOpen}
        close={() => setIsOpen(false)}
        title="Адресная книга"
        actions={
          <AppIconButton
            title="Обновить"
            icon={<RefreshCw />}
            clickAction={() => void dispatch(loadAllAddressBooks())}
          />
        }
      >
        <PanelBody sx={{ px: 0 }}>
          <PanelList>
            {books.map((book) => (
              <PanelEntry
                key={`${book.type} ${book.id}`}
                icon={book.hasFailed ? TriangleAlert : ICONS[book.type]}
                title={book.name}
                isChosen={isSameBook(book, chosen)}
                choose={() => {
                  setIsOpen(false);
                  void dispatch(chooseAddressBook({ type: book.type, id: book.id }));
                }}
                notes={book.serverUrl && <CutText className="note">{book.serverUrl}</CutText>}
              >
                {menuOf(book)}
              </PanelEntry>
            ))}
            <hr />
            <PanelEntry
              icon={BookPlus}
              title="Добавить адресную книгу"
              choose={() => setTask({ kind: 'book' })}
            />
          </PanelList>
        </PanelBody>
      </TopBarDrawer>
      <BookGroupDialog task={task} close={() => setTask(undefined)} />
      <DeleteBookDialog book={doomed} close={() => setDoomed(undefined)} />
    </>
  );
}
