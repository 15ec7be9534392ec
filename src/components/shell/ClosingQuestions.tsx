import { useEffect } from 'react';
import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { confirmClosing, selectChangedTabs, selectUnsavedPlaces } from '../../store/user/closeTabs';
import { userActions } from '../../store/user/userSlice';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { UnsavedQuestion } from '../common/dialogs/UnsavedQuestion';
import { useLastDefined } from '../common/dialogs/useLastDefined';

/**
 * Dialogs shown before tabs with unsaved changes or an unfinished run are closed, and before the program quits with unsaved
 * changes.
 */
export function ClosingQuestions() {
  const dispatch = useAppDispatch();
  const closing = useAppSelector(({ user }) => user.closing);
  const places = useLastDefined(useAppSelector(selectUnsavedPlaces));
  const hasChanges = useAppSelector((state) => selectChangedTabs(state).size > 0);
  // `quitApp` in the main process resets this value when it asks about unsaved changes, so that the next attempt to quit
  // succeeds even if the page hangs. A page that works sends it again, because the question changes `closing`.
  useEffect(() => void requestMain('noteChanges', hasChanges), [hasChanges, closing]);

  const stay = (): void => void dispatch(userActions.askBeforeClosing(undefined));
  const goOn = (): void => void (closing && dispatch(confirmClosing(closing)));
  const question = closing?.questions[0];
  return (
    <>
      <ConfirmDialog
        showDialog={question === 'run'}
        closeDialog={stay}
        title="Закрытие вкладки"
        messages={['Обработка не завершена. Остановить её и закрыть вкладку?']}
        successText="Остановить"
        successAction={goOn}
        disableAutoClose
        failureText="Отмена"
        failureAction={stay}
      />
      <UnsavedQuestion places={places} isOpen={question === 'changes'} close={stay} leave={goOn} />
    </>
  );
}
