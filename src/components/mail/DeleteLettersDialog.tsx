import { ConfirmDialog } from '../common/ConfirmDialog';

interface DeleteLettersDialogProps {
  readonly count: number;
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly confirm: () => void;
  /** The account has no trash: that is why the letters would go for ever. */
  readonly lacksTrash?: boolean;
}

export const DeleteLettersDialog = ({
  count,
  isOpen,
  close,
  confirm,
  lacksTrash,
}: DeleteLettersDialogProps) => (
  <ConfirmDialog
    showDialog={isOpen}
    closeDialog={close}
    title="Удаление писем"
    messages={[
      lacksTrash
        ? 'Отсутствует папка Корзина. Отмеченные письма будут удалены навсегда.'
        : `Удалить письм${count > 1 ? 'а' : 'о'} навсегда без возможности восстановления?`,
    ]}
    successText="Удалить"
    successAction={confirm}
    failureText="Отмена"
    failureAction={() => {}}
  />
);
