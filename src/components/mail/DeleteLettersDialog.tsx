import { getDeclination } from '../../shared/text/format';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { focusLetterList } from './focusLetterList';

const LETTERS = ['письмо', 'письма', 'писем'] as const;
const THREADS = ['цепочку писем', 'цепочки писем', 'цепочек писем'] as const;

/** "письмо", "3 письма", "451 цепочку писем" */
function inWords(count: number, areThreads: boolean): string {
  const name = getDeclination(count, areThreads ? THREADS : LETTERS);
  return count > 1 ? `${count.toLocaleString('ru')} ${name}` : name;
}

interface DeleteLettersDialogProps {
  readonly count: number;
  /** Whether `count` is a number of conversations, not of letters. */
  readonly areThreads?: boolean;
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly confirm: () => void;
  /** The account has no trash folder, so the letters will be deleted for ever. */
  readonly lacksTrash?: boolean;
  /** More letters are selected than `count`. The others are moved to the trash without a question. */
  readonly isPart?: boolean;
}

export const DeleteLettersDialog = ({
  count,
  areThreads = false,
  isOpen,
  close,
  confirm,
  lacksTrash,
  isPart,
}: DeleteLettersDialogProps) => (
  <ConfirmDialog
    showDialog={isOpen}
    closeDialog={close}
    title="Удаление писем"
    messages={[
      lacksTrash
        ? `Отсутствует папка Корзина. Отмеченные ${areThreads ? 'цепочки писем' : 'письма'}${count > 1 || isPart ? ` (${count.toLocaleString('ru')})` : ''} будут удалены навсегда.`
        : `Удалить ${inWords(count, areThreads)} навсегда без возможности восстановления?`,
    ]}
    successText="Удалить"
    successAction={() => {
      confirm();
      focusLetterList();
    }}
    failureText="Отмена"
    failureAction={() => {}}
  />
);
