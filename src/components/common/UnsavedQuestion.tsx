/*
 * Asks whether to go on without saving, with the open state held by the caller.
 */
import { ConfirmDialog } from './ConfirmDialog';

interface UnsavedQuestionProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  /** What was changed is given up; closes the question, too. */
  readonly leave: () => void;
}

/**
 * `disableAutoClose` leaves closing to `leave`: unless it makes `isOpen` false, the question stays
 * on screen.
 */
export const UnsavedQuestion = ({ isOpen, close, leave }: UnsavedQuestionProps) => (
  <ConfirmDialog
    showDialog={isOpen}
    closeDialog={close}
    title="Сохранение изменений"
    messages={['Изменения не сохранены. Хотите продолжить без сохранения?']}
    successText="Продолжить"
    successAction={leave}
    disableAutoClose
    failureText="Отмена"
    failureAction={close}
  />
);
