import { useState } from 'react';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { RadioLines } from '../common/fields/RadioLines';

interface MailStorageOptionsProps {
  readonly isErased: boolean | undefined;
  /** What is done with originals, in the words of the form around. */
  readonly choices: { readonly erase: string; readonly keep: string };
  readonly onChange: (isErased: boolean) => void;
}

/** Whether fetched letters are removed from their server. Nothing changes before the user has agreed: letters would be lost. */
export function MailStorageOptions({ isErased = false, choices, onChange }: MailStorageOptionsProps) {
  const [isAsking, setIsAsking] = useState(false);
  const close = (): void => setIsAsking(false);
  return (
    <>
      <RadioLines
        label="Хранение почты"
        value={isErased || isAsking ? 'erase' : 'keep'}
        choices={choices}
        onChange={(choice) => (choice === 'erase' ? setIsAsking(true) : onChange(false))}
      />
      <ConfirmDialog
        showDialog={isAsking}
        closeDialog={close}
        title="Подтверждение настройки"
        messages={[
          'После отключения настройки все новые сообщения будут удалены с почтового сервера после скачивания на устройство.',
          'Вы уверены, что хотите применить настройку?',
        ]}
        successText="Применить"
        successAction={() => onChange(true)}
        failureText="Отмена"
        failureAction={close}
      />
    </>
  );
}
