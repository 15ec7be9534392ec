/*
 * Puts a diagnostics request of a web service to the user and sends the decision back with
 * answerCommand. The outer component picks the pending question from the store and renders nothing
 * if there is none; the inner one holds the checkbox until the user decides. Every way out of the
 * dialog sends an answer.
 */
import { useState } from 'react';
import { readableNames } from '../../shared/text/readableNames';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { answerCommand } from '../../store/webApi/answers';
import { selectDialogQuestion } from '../../store/webApi/questions';
import type { ApiQuestion } from '../../types/webApi';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { TickLine } from '../common/fields/TickLine';

/** Asks whether a web service may read information about this computer. */
export function DiagnosticsConsentDialog() {
  const question = useAppSelector((state) => selectDialogQuestion(state, 'diagnostics'));
  // The key remounts the dialog for each question. `useState` reads its initial value only on
  // mount, so without the key a tick set for one question would carry over to the next.
  return question && <Consent key={question.callbackChannel} question={question} />;
}

function Consent({ question }: { readonly question: ApiQuestion<'diagnostics'> }) {
  const dispatch = useAppDispatch();
  const { hostname } = question.parsedURL;
  // Undefined means that the question has no background option: the checkbox is then not rendered,
  // and undefined goes back with the consent.
  const [diagnosticBackgroundMode, setBackgroundMode] = useState(question.question.diagnosticBackgroundMode);
  const refuse = (): void => void dispatch(answerCommand(question, { action: false }));
  return (
    <ConfirmDialog
      showDialog
      isUnexpected
      closeDialog={refuse}
      title="Диагностика рабочего места"
      messages={[
        `Ресурс ${readableNames(hostname.trim())} обращается к приложению Кворвекс ГОСТ для проведения диагностики рабочего места.`,
      ]}
      successText="Разрешить"
      successAction={() => dispatch(answerCommand(question, { action: true, diagnosticBackgroundMode }))}
      disableAutoClose
      failureText="Отклонить"
      failureAction={refuse}
    >
      {diagnosticBackgroundMode !== undefined && (
        <div style={{ marginTop: 16 }}>
          <TickLine
            label={'Разрешить проведение диагностики приложения в\u00a0фоновом режиме'}
            checked={diagnosticBackgroundMode}
            onChange={() => setBackgroundMode(!diagnosticBackgroundMode)}
          />
        </div>
      )}
    </ConfirmDialog>
  );
}
