import { ConfirmDialog } from './ConfirmDialog';

interface UnsavedQuestionProps {
  readonly isOpen: boolean;
  /** Names the tabs with unsaved changes, unless that is only the current tab. */
  readonly places?: string;
  readonly close: () => void;
  /** Discards the changes. Must also close the dialog. */
  readonly leave: () => void;
}

export const UnsavedQuestion = ({ isOpen, places, close, leave }: UnsavedQuestionProps) => (
  <ConfirmDialog
    showDialog={isOpen}
    closeDialog={close}
    title="Сохранение изменений"
    messages={[...(places ? [places] : []), 'Изменения не сохранены. Хотите продолжить без сохранения?']}
    successText="Продолжить"
    successAction={leave}
    disableAutoClose
    failureText="Отмена"
    failureAction={close}
  />
);
