import { someNames } from '../../shared/someNames';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { ConfirmDialog } from '../common/ConfirmDialog';
import { useLast } from '../common/useLast';

interface DeleteContactsDialogProps {
  /** The dialog is open while there are any. */
  readonly contacts: readonly ContactEntry[] | undefined;
  readonly close: () => void;
  readonly onConfirm: (ids: readonly string[]) => void;
}

const namesOf = (contacts: readonly ContactEntry[]): string =>
  someNames(contacts.map(({ fullName, email }) => fullName || email || 'без имени'));

/** Asks before contacts leave the basket for good. */
export function DeleteContactsDialog({ contacts, close, onConfirm }: DeleteContactsDialogProps) {
  const shown = useLast(contacts) ?? [];
  const isSeveral = shown.length > 1;
  return (
    <ConfirmDialog
      showDialog={contacts !== undefined}
      closeDialog={close}
      title={isSeveral ? 'Удалить контакты' : 'Удалить контакт'}
      messages={[
        `Вы действительно хотите удалить ${isSeveral ? 'выбранные контакты' : 'выбранный контакт'} ${namesOf(shown)}`,
        'навсегда?',
      ]}
      successText="Удалить"
      successAction={() => onConfirm(shown.map(({ id }) => id))}
      failureText="Отмена"
      failureAction={() => {}}
    />
  );
}
