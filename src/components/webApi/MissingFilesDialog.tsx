/*
 * Asks whether to go on with a command when some of its documents could not be obtained, and
 * answers with `isCanceled`. The first message names the documents and blames the right side for
 * the failure, followed by the reasons.
 */
import { isLocalCause } from '../../shared/text/causeInWords';
import { readableNames } from '../../shared/text/readableNames';
import { someNames } from '../../shared/text/someNames';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { answerCommand } from '../../store/webApi/answers';
import { selectDialogQuestion } from '../../store/webApi/questions';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';

/** Warns the user before signing that some documents of the command are missing. */
export function MissingFilesDialog() {
  const dispatch = useAppDispatch();
  const question = useAppSelector((state) => selectDialogQuestion(state, 'missingFiles'));
  if (!question) return null;
  const { names, reasons } = question.question;
  const { hostname, isLocal } = question.parsedURL;
  // `every` is true for an empty list, so without the length check a failure with no stated reason
  // would be blamed on this computer. One reason that is not local is enough to name the web
  // service instead.
  const isOwnFault = reasons.length > 0 && reasons.every(isLocalCause);
  const fetching = isOwnFault ? 'Не удалось сохранить' : `Не удалось получить от ${readableNames(hostname)}`;
  const what = isLocal ? 'Не удалось прочитать' : fetching;
  // Returns a handler, so `answer(true)` in the markup sends nothing until it is called.
  const answer = (isCanceled: boolean) => (): void => void dispatch(answerCommand(question, { isCanceled }));
  return (
    <ConfirmDialog
      key={question.callbackChannel}
      showDialog
      isUnexpected
      closeDialog={answer(true)}
      title="Получены не все документы"
      messages={[
        [`${what}: ${someNames(names)}`, ...reasons.map(readableNames)].join('. ') + '.',
        'Можно продолжить с остальными. В ответе будет сказано, каких документов не хватило.',
      ]}
      successText="Продолжить"
      successAction={answer(false)}
      disableAutoClose
      failureText="Отменить"
      failureAction={answer(true)}
    />
  );
}
