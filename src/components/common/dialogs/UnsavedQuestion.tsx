import { ConfirmDialog } from './ConfirmDialog';

interface UnsavedQuestionProps {
  readonly isOpen: boolean;
  /** Names the tabs that it is about, where that is not plain to see. */
  readonly places?: string;
  readonly close: () => void;
  /** What was changed is given up; closes the question, too. */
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
