import Button from '@mui/material/Button';
import { useState } from 'react';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { answerCommand } from '../../store/webApi/answers';
import { selectDialogQuestion } from '../../store/webApi/questions';
import type { ApiQuestion } from '../../types/webApi';
import { EllipsisText } from '../common/text/EllipsisText';
import { DialogFrame } from '../common/dialogs/DialogFrame';
import { TickLine } from '../common/fields/TickLine';
import { ACCESS_TITLE } from './texts';

const COMMANDS: Readonly<Record<string, string>> = {
  diagnostics: 'Диагностика',
  signandencrypt: 'Подпись и шифрование',
  startview: 'Открыть приложение',
  certrequests: 'Запрос на сертификат',
  certificates: 'Сертификаты',
  sendmail: 'Новое письмо',
  '': 'Операция не поддерживается?',
};

const nameOf = (command: string): string => (Object.hasOwn(COMMANDS, command) ? COMMANDS[command]! : command);

/** Asks whether another program on this computer may run a command. */
export function LocalApiApprovalDialog() {
  const question = useAppSelector((state) => selectDialogQuestion(state, 'localApproval'));
  // No `key` here, so that the checkbox keeps its state from one question to the next.
  return question && <Approval question={question} />;
}

function Approval({ question }: { readonly question: ApiQuestion<'localApproval'> }) {
  const dispatch = useAppDispatch();
  const [isLast, setIsLast] = useState(false);
  const answer = (approve: boolean): void =>
    void dispatch(answerCommand(question, { approve, areAllLocalAPICallsAllowed: approve && isLast }));
  return (
    <DialogFrame
      // Remounts the dialog for each question. No button has the focus then, so a key that is still held down answers nothing.
      key={question.callbackChannel}
      isOpen
      isUnexpected
      close={() => answer(false)}
      title={ACCESS_TITLE}
      actions={
        <>
          <Button variant="outlined" onClick={() => answer(false)}>
            Отменить
          </Button>
          <Button variant="contained" onClick={() => answer(true)}>
            Разрешить
          </Button>
        </>
      }
    >
      <p style={{ margin: '0 0 8px' }}>
        <b>Стороннее приложение</b> {'запрашивает доступ\u00a0к\u00a0Кворвекс ГОСТ.'}
      </p>
      {/* Cut to a single line, because the calling program can write anything there, such as a text that fills the dialog. */}
      <EllipsisText style={{ marginBottom: 16 }}>
        Запрашиваемая команда: {nameOf(question.parsedURL.command)}
      </EllipsisText>
      <TickLine label="Больше не спрашивать" checked={isLast} onChange={() => setIsLast(!isLast)} />
    </DialogFrame>
  );
}
