/*
 * Confirms the removal of an address book and then dispatches it. The message depends on the type:
 * contacts of a local book go to the basket, those of other books stay on their server.
 */
import { AddressBookType } from '../../../constants/addressBooks';
import type { NamedBook } from '../../../store/contacts/addressBooks';
import { removeAddressBook } from '../../../store/contacts/removeAddressBook';
import { useAppDispatch } from '../../../store/state';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../../common/dialogs/useLastDefined';

interface DeleteAddressBookDialogProps {
  /** The address book to delete. The dialog is open while this is defined. */
  readonly book: NamedBook | undefined;
  readonly close: () => void;
  /** Called when the user confirms, before the address book is deleted. */
  readonly onDelete?: () => void;
}

/**
 * Stays mounted with an undefined book while closed, and opens as soon as the parent sets one.
 */
export function DeleteAddressBookDialog({ book, close, onDelete }: DeleteAddressBookDialogProps) {
  const dispatch = useAppDispatch();
  // The name and type in the message come from the last defined book, since the prop is undefined
  // while the dialog is closed.
  const shown = useLastDefined(book);
  return (
    <ConfirmDialog
      showDialog={book !== undefined}
      closeDialog={close}
      title="Удаление адресной книги"
      messages={[
        `Вы уверены, что хотите удалить адресную книгу ${shown?.name}?`,
        shown?.type === AddressBookType.local
          ? 'Контакты из неё попадут в корзину.'
          : 'Её контакты останутся на сервере.',
      ]}
      successText="Удалить"
      successAction={() => {
        // Runs before the removal, so a parent that still shows this book can leave it first.
        onDelete?.();
        // Confirming requires an open dialog, and it is open only with a defined book, so the
        // assertion holds.
        void dispatch(removeAddressBook(shown!));
      }}
      failureText="Отмена"
      failureAction={() => {}}
    />
  );
}
