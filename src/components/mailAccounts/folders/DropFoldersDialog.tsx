/*
 * Builds a confirmation dialog whose wording follows the number of folders, singular for one and
 * plural for more. The radio choice is kept here and reaches the caller only on acceptance, as a
 * boolean that is true for keeping the letters.
 */
import { useState } from 'react';
import { translateFolderNameToRu } from '../../../shared/mail/mailFolders';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { RadioLines } from '../../common/fields/RadioLines';
import { useLastDefined } from '../../common/dialogs/useLastDefined';

interface DropFoldersDialogProps {
  /** Names of the folders. The dialog is open while there are any. */
  readonly names: readonly string[];
  readonly close: () => void;
  readonly drop: (areLettersKept: boolean) => void;
}

/** Asks whether the letters in folders that the user has switched off are kept or deleted. */
export function DropFoldersDialog({ names, close, drop }: DropFoldersDialogProps) {
  // An empty list is passed as undefined, so that it does not count as a new value to show while
  // the dialog closes.
  const shown = useLastDefined(names.length > 0 ? names : undefined) ?? [];
  // Starts with the choice that deletes no letters.
  const [choice, setChoice] = useState<'save' | 'delete'>('save');
  const isOne = shown.length === 1;
  // The separator closes one pair of quotes and opens the next: A and B give «A», «B» inside the
  // outer quotes of the message.
  const list = shown.map(translateFolderNameToRu).join('», «');
  return (
    <ConfirmDialog
      showDialog={names.length > 0}
      closeDialog={close}
      title={`Отключение ${isOne ? 'папки' : 'папок'}`}
      messages={[
        isOne ? `Папка «${list}» будет отключена.` : `Папки «${list}» будут отключены.`,
        `Выберите, что нужно сделать с письмами в ${isOne ? 'папке' : 'папках'}:`,
      ]}
      successText="Применить"
      successAction={() => drop(choice === 'save')}
      failureText="Отмена"
      failureAction={close}
    >
      <RadioLines
        label="Письма"
        value={choice}
        choices={{
          save: 'Сохранить письма в папке «Сохраненные письма»',
          delete: `Удалить письма вместе с ${isOne ? 'папкой' : 'папками'}`,
        }}
        onChange={setChoice}
      />
    </ConfirmDialog>
  );
}
