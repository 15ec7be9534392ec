import { useState } from 'react';
import { removeAccount } from '../../../store/mail/accounts/removeAccount';
import { useAppDispatch } from '../../../store/state';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { RadioLines } from '../../common/fields/RadioLines';
import { useTabRoute } from '../../shell/tabPlace';

const CHOICES = { keep: 'Сохранить письма на устройстве', remove: 'Удалить письма вместе с аккаунтом' };

interface DeleteAccountDialogProps {
  readonly account: MailAccountRecord;
  /** The account has letters that are only on this device. The user chooses whether to keep them. */
  readonly hasSavedLetters: boolean;
  readonly isOpen: boolean;
  readonly close: () => void;
}

export function DeleteAccountDialog({ account, hasSavedLetters, isOpen, close }: DeleteAccountDialogProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [choice, setChoice] = useState<keyof typeof CHOICES>('keep');
  const [isRemoving, setIsRemoving] = useState(false);

  /** Takes about 15 seconds for 100 000 letters, so the dialog shows that it is busy. */
  async function remove(): Promise<void> {
    setIsRemoving(true);
    // Letters may have been saved since the dialog opened. They are kept unless the user has chosen to delete saved letters.
    await dispatch(removeAccount(route, account, !hasSavedLetters || choice === 'keep'));
    setIsRemoving(false);
    close();
  }

  return (
    <ConfirmDialog
      showDialog={isOpen}
      closeDialog={close}
      title="Удаление почтового аккаунта"
      messages={[
        `Вы уверены, что хотите удалить аккаунт ${account.mailAccountConnectionParams.mail} из Кворвекс ГОСТ?`,
        ...(hasSavedLetters
          ? ['Выберите, что нужно сделать с письмами аккаунта, сохраненными на устройстве:']
          : []),
      ]}
      successText="Удалить аккаунт"
      successAction={() => void remove()}
      disableAutoClose
      isBusy={isRemoving}
      failureText="Отмена"
      failureAction={close}
    >
      {hasSavedLetters && (
        <RadioLines label="Сохраненные письма" value={choice} choices={CHOICES} onChange={setChoice} />
      )}
    </ConfirmDialog>
  );
}
