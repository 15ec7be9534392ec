import { useState } from 'react';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { RadioLines } from '../common/fields/RadioLines';

interface MailStorageOptionsProps {
  readonly isErased: boolean | undefined;
  /** Labels of the choices, which differ from form to form. */
  readonly choices: { readonly erase: string; readonly keep: string };
  readonly onChange: (isErased: boolean) => void;
}

/**
 * Choice whether letters are deleted on their server after they are fetched. The user has to confirm the deletion, because
 * letters could be lost.
 */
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
