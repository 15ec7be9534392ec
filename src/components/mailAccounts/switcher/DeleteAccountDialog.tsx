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
  /** Some letters are kept on this device alone: the user decides what becomes of them. */
  readonly hasSavedLetters: boolean;
  readonly isOpen: boolean;
  readonly close: () => void;
}

export function DeleteAccountDialog({ account, hasSavedLetters, isOpen, close }: DeleteAccountDialogProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [choice, setChoice] = useState<keyof typeof CHOICES>('keep');
  const [isRemoving, setIsRemoving] = useState(false);

  /** A hundred thousand letters take a quarter of a minute. */
  async function remove(): Promise<void> {
    setIsRemoving(true);
    // Letters may have been saved since the question was asked: what nobody has decided about stays.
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
