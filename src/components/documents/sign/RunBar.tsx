/*
 * Starts the run of the current tab and puts its questions to the user. `run` hands two callbacks
 * to `attemptRun`; each stores a question, which opens the dialog, and returns a promise. A button
 * of the dialog calls `answer`, which closes it and resolves that promise, so the attempt
 * continues with a plain yes or no. Cancelling in the button row closes the tab instead.
 */
import { useRef, useState } from 'react';
import { attemptRun } from '../../../store/documents/run/attemptRun';
import type { RunWarnings } from '../../../store/documents/run/warnings';
import { useAppDispatch } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { ConfirmDialog } from '../../common/ConfirmDialog';
import { DialogButtonRow } from '../../common/DialogButtonRow';
import { drawStamp } from '../../printing/drawStamp';
import { useTabRoute } from '../../shell/tabPlace';

interface Question {
  readonly title: string;
  readonly messages: readonly React.ReactNode[];
  readonly yes: string;
  readonly answer: (isYes: boolean) => void;
}

/** One group of texts is a sentence, several are a list. */
const Warnings = ({ warnings }: { readonly warnings: RunWarnings }) => {
  // Texts within a group are joined by spaces: `{ a: ['X.', 'Y.'], b: ['Z.'] }` becomes the two
  // items "X. Y." and "Z.", while `a` alone is shown as plain text.
  const groups = Object.values(warnings as Record<string, readonly string[]>).map((texts) => texts.join(' '));
  return groups.length === 1 ? (
    groups[0]
  ) : (
    <ul style={{ margin: 0, paddingLeft: 20 }}>
      {groups.map((text) => (
        <li key={text}>{text}</li>
      ))}
    </ul>
  );
};

/** Begins the run, after all that has to be asked, or gives it up. */
export function RunBar({ chosenFolder }: { readonly chosenFolder?: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [question, setQuestion] = useState<Question>();
  // A ref changes at once and without a render, so a second click is stopped even before React has
  // rendered again.
  const isAttempting = useRef(false);

  // There is room for one question only, so the next must wait until this promise is resolved.
  const ask = (asked: Omit<Question, 'answer'>): Promise<boolean> =>
    new Promise((resolve) => {
      setQuestion({
        ...asked,
        // Code that awaits the promise resumes later, after the dialog state is cleared, so a
        // following question is not wiped out. A repeated call cannot alter the answer: a promise
        // keeps its first result.
        answer: (isYes) => {
          setQuestion(undefined);
          resolve(isYes);
        },
      });
    });

  const run = async (): Promise<void> => {
    if (isAttempting.current) return;
    isAttempting.current = true;
    await dispatch(
      attemptRun({
        ...{ route, chosenFolder, drawStamp },
        ask: {
          hasReadDocuments: () =>
            ask({
              title: 'Подтверждение',
              messages: ['Документы прочитаны перед подписанием?'],
              yes: 'Подтверждаю',
            }),
          usesDespite: (warnings, text) =>
            ask({
              title: 'Предупреждение',
              messages: [<Warnings key="warnings" warnings={warnings} />, text],
              yes: 'Использовать',
            }),
        },
      }),
    );
    // Reached after a refusal as well, once the attempt has resolved, so that the user can try
    // again.
    isAttempting.current = false;
  };

  return (
    <>
      <DialogButtonRow
        cancelAction={() => dispatch(userActions.closeTab(route))}
        acceptTitle="Выполнить"
        acceptAction={() => void run()}
      />
      {question && (
        <ConfirmDialog
          showDialog
          closeDialog={() => question.answer(false)}
          title={question.title}
          messages={question.messages}
          successText={question.yes}
          successAction={() => question.answer(true)}
          failureText="Отмена"
          failureAction={() => question.answer(false)}
        />
      )}
    </>
  );
}
