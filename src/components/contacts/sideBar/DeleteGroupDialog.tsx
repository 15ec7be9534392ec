/*
 * Asks for confirmation before a group is deleted together with its subgroups and contacts, then
 * dispatches the removal. The parent opens it by passing a group and closes it by clearing that
 * group.
 */
import { removeGroup } from '../../../store/contacts/removeAddressBook';
import type { NestedGroup } from '../../../store/contacts/contactsState';
import { useAppDispatch } from '../../../store/state';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../../common/dialogs/useLastDefined';

interface DeleteGroupDialogProps {
  /** The group to delete. The dialog is open while this is defined. */
  readonly group: NestedGroup | undefined;
  readonly close: () => void;
}

export function DeleteGroupDialog({ group, close }: DeleteGroupDialogProps) {
  const dispatch = useAppDispatch();
  // Keeps the name in the text after the parent has cleared the group. Before the first group
  // there is none, hence the optional access in the message.
  const shown = useLastDefined(group);
  return (
    <ConfirmDialog
      showDialog={group !== undefined}
      closeDialog={close}
      title="Удаление группы"
      messages={[
        `Вы уверены, что хотите удалить группу  ${shown?.name}\u00A0?`,
        'Вместе с группой будут удалены все её подгруппы и контакты.',
      ]}
      successText="Удалить"
      successAction={() => void dispatch(removeGroup(shown!.id))}
      failureText="Отмена"
      failureAction={() => {}}
    />
  );
}
