import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';

interface DeleteItemDialogProps {
  /** Names the deleted item in the title, after "Удаление": "правила". */
  readonly head: string;
  /** Names the deleted item in the question, after "удалить": "правило". */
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
