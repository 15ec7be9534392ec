/*
 * Offers the contacts who share an address as radio buttons and hands the picked name to `choose`,
 * together with the choice it belongs to. The pick is local state, but it counts only while it is
 * among the current candidates.
 */
import { useState } from 'react';
import { getEmail, exposeLookalikeDomains } from '../../shared/mail/addresses';
import type { RecipientChoice } from '../../store/mail/drafts/checkBeforeSending';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { RadioLines } from '../common/fields/RadioLines';
import { useLastDefined } from '../common/dialogs/useLastDefined';

interface ChooseAddresseeDialogProps {
  /** The dialog is open while this is defined. */
  readonly choice: RecipientChoice | undefined;
  readonly choose: (choice: RecipientChoice, name: string) => void;
  readonly close: () => void;
}

/** Asks which of the contacts with the same address an encrypted letter is for. */
export function ChooseAddresseeDialog({ choice, choose, close }: ChooseAddresseeDialogProps) {
  // The fallback keeps the rendering below working when there is no choice to show: the list is
  // then empty.
  const { recipient, candidates } = useLastDefined(choice) ?? { recipient: '', candidates: [] };
  const [chosen, setChosen] = useState<string>();
  // If "A" was picked and the candidates are now "B" and "C", this is undefined, so the dialog
  // counts as incomplete.
  const name = candidates.find((one) => one === chosen);
  // Forgets the pick, so that the next question does not open with an old answer.
  const leave = (): void => {
    setChosen(undefined);
    close();
  };
  return (
    <ConfirmDialog
      showDialog={choice !== undefined}
      closeDialog={leave}
      title="Выбор получателя"
      messages={[
        `Адрес ${exposeLookalikeDomains(getEmail(recipient))} есть у нескольких контактов. Для кого зашифровать письмо?`,
      ]}
      successText="Зашифровать"
      isIncomplete={name === undefined}
      successAction={() => choice && name !== undefined && choose(choice, name)}
      failureText="Вернуться к письму"
      failureAction={() => {}}
    >
      <RadioLines
        label="Получатель"
        value={name}
        choices={Object.fromEntries(candidates.map((one) => [one, one]))}
        onChange={setChosen}
      />
    </ConfirmDialog>
  );
}
