import { styled } from '@mui/material/styles';
import { Fragment, useRef, useState } from 'react';
import { someNames } from '../../../shared/text/someNames';
import { startProcessingRun } from '../../../store/documents/run/startProcessingRun';
import { ROW_OF_ERROR } from '../../../store/documents/run/validateSignAndEncryptRun';
import type { RunWarnings } from '../../../store/documents/run/warnings';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { OwnerName } from '../../certificateViews/OwnerName';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { focusShown } from '../../common/keyboard/focusShown';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { drawStamp } from '../../printing/drawStamp';
import { useTabRoute } from '../../shell/tabPlace';

interface Question {
  readonly title: string;
  readonly messages: readonly React.ReactNode[];
  readonly yes: string;
  readonly answer: (isYes: boolean) => void;
  /** The user has agreed, and the run is being prepared. */
  readonly isAnswered?: boolean;
}

const Warning = styled('span')(({ theme: { look } }) => ({ color: look.status.warning.text }));

/** Several warnings are shown as a list. Some end with a path, so in one paragraph it would be unclear where the next begins. */
const Warnings = ({ warnings }: { readonly warnings: RunWarnings }) => {
  const texts = Object.values(warnings as Record<string, readonly string[]>).flat();
  return texts.length === 1 ? (
    texts[0]
  ) : (
    <ul style={{ margin: 0, paddingLeft: 20 }}>
      {texts.map((text) => (
        <li key={text}>{text}</li>
      ))}
    </ul>
  );
};

/**
 * Delay before the button shows that it is busy. Checking drives and recipients may take longer, and without this sign the user
 * would click again.
 */
const BUSY_DELAY_MS = 300;

/** Buttons that start the run, after asking for confirmation, or close the tab. */
export function SignAndEncryptRunBar() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const signer = useAppSelector(({ documents }) => documents.processProps[route]?.signCertificate);
  const [question, setQuestion] = useState<Question>();
  const [isPreparing, setIsPreparing] = useState(false);
  const attempt = useRef<AbortController>(undefined);

  const ask = (asked: Omit<Question, 'answer'>): Promise<boolean> =>
    new Promise((answer) => setQuestion({ ...asked, answer }));

  /** Keeps the dialog open while certificates are checked, so that the user cannot change what is about to be signed. */
  const agree = (answered: Question): void => {
    setQuestion({ ...answered, isAnswered: true });
    answered.answer(true);
  };

  const giveUp = (): void => {
    attempt.current?.abort();
    attempt.current = undefined;
    question?.answer(false);
    setIsPreparing(false);
    setQuestion(undefined);
  };

  const run = async (): Promise<void> => {
    if (attempt.current) return;
    const own = new AbortController();
    attempt.current = own;
    const busyTimer = setTimeout(() => attempt.current === own && setIsPreparing(true), BUSY_DELAY_MS);
    await dispatch(
      startProcessingRun({
        ...{ route, drawStamp, signal: own.signal },
        refuse: (problem) =>
          focusShown(`[role=group][aria-label="${ROW_OF_ERROR[problem]}"] input[type=text]`),
        ask: {
          hasReadDocuments: (changed) =>
            ask({
              title: 'Подтверждение',
              messages: [
                'Документы прочитаны перед подписанием?',
                ...(signer?.subjectFriendlyName
                  ? [
                      <Fragment key="signer">
                        Подписывает <OwnerName certificate={signer} />
                      </Fragment>,
                    ]
                  : []),
                ...(changed.length > 0
                  ? [<Warning key="changed">Изменены: {someNames(changed)}</Warning>]
                  : []),
              ],
              yes: 'Подтверждаю',
            }),
          usesDespite: (warnings, text) =>
            ask({
              title: 'Предупреждение',
              messages: [<Warnings key="warnings" warnings={warnings} />, text],
              yes: warnings.sources ? 'Продолжить' : 'Использовать',
            }),
        },
      }),
    );
    clearTimeout(busyTimer);
    // If the user has cancelled this attempt, a new one may already be running.
    if (attempt.current !== own) return;
    attempt.current = undefined;
    setIsPreparing(false);
    setQuestion(undefined);
  };

  return (
    <>
      <DialogButtonRow
        cancelAction={() => dispatch(userActions.closeTab(route))}
        acceptTitle="Выполнить"
        acceptAction={() => void run()}
        // Not busy while a question is open, because then the program waits for the user.
        isBusy={isPreparing && !question}
      />
      {question && (
        <ConfirmDialog
          showDialog
          closeDialog={giveUp}
          title={question.title}
          messages={question.messages}
          successText={question.yes}
          successAction={() => agree(question)}
          disableAutoClose
          isBusy={question.isAnswered}
          failureText="Отмена"
          failureAction={() => {}}
        />
      )}
    </>
  );
}
