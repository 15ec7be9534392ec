/*
 * Asks for confirmation before contacts are deleted for good, and adds a warning if the deletion
 * also reaches a server. The dialog deletes nothing itself: on confirmation it hands the ids to
 * its caller.
 */
import { AddressBookType, SyncOrder } from '../../constants/addressBooks';
import { someNames } from '../../shared/text/someNames';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { useAppSelector } from '../../store/state';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../common/dialogs/useLastDefined';

interface DeleteContactsDialogProps {
  /** The contacts to delete. The dialog is open while this is defined. */
  readonly contacts: readonly ContactEntry[] | undefined;
  readonly close: () => void;
  /**
   * Receives the ids of the contacts named in the message, in the same order.
   */
  readonly onConfirm: (ids: readonly string[]) => void;
}

const namesOf = (contacts: readonly ContactEntry[]): string =>
  someNames(contacts.map(({ fullName, email }) => fullName || email || 'без имени'));

/** Asks before contacts are deleted permanently. */
export function DeleteContactsDialog({ contacts, close, onConfirm }: DeleteContactsDialogProps) {
  // The text is built from the last defined contacts rather than from the prop, which is undefined
  // while the dialog is closed. The empty list covers the time before any were given.
  const shown = useLastDefined(contacts) ?? [];
  const isSeveral = shown.length > 1;
  // Needed below to find each CardDAV contact's account. The contact's book id is converted with
  // Number to compare it with the numeric account id, and accounts that only download do not
  // count. One matching contact is enough for the warning.
  const accounts = useAppSelector(({ contacts: { cardDavAdressBooks } }) => cardDavAdressBooks);
  /** Whether the contacts are also deleted on the server, for everyone who shares the address book. */
  const isOnServer = shown.some(
    ({ type, adressBookId }) =>
      type === AddressBookType.cardDav &&
      accounts.some(({ id, syncOrder }) => id === Number(adressBookId) && syncOrder !== SyncOrder.downLoad),
  );
  return (
    <ConfirmDialog
      showDialog={contacts !== undefined}
      closeDialog={close}
      title={isSeveral ? 'Удалить контакты' : 'Удалить контакт'}
      messages={[
        `Вы действительно хотите удалить ${isSeveral ? 'выбранные контакты' : 'выбранный контакт'} ${namesOf(shown)}`,
        'навсегда?',
        ...(isOnServer
          ? [isSeveral ? 'Контакты будут удалены и на сервере.' : 'Контакт будет удалён и на сервере.']
          : []),
      ]}
      successText="Удалить"
      successAction={() => onConfirm(shown.map(({ id }) => id))}
      failureText="Отмена"
      failureAction={() => {}}
    />
  );
}
