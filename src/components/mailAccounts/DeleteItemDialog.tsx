import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';

interface DeleteItemDialogProps {
  /** The deleted item as it follows "Удаление": "правила". */
  readonly head: string;
  /** The deleted item as it follows "удалить": "правило". */
  readonly message: string;
  readonly showDialog: boolean;
  readonly closeDialog: () => void;
  readonly onClick: () => void;
}

export const DeleteItemDialog = ({
  head,
  message,
  showDialog,
  closeDialog,
  onClick,
}: DeleteItemDialogProps) => (
  <ConfirmDialog
    showDialog={showDialog}
    closeDialog={closeDialog}
    title={`Удаление ${head}`}
    messages={[`Вы действительно хотите удалить ${message} ?`]}
    successText="Удалить"
    successAction={onClick}
    failureText="Отмена"
    failureAction={closeDialog}
  />
);
