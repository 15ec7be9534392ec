import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { quit } from '../../store/user/closeTabs';
import { userActions } from '../../store/user/userSlice';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';

/**
 * Shown if the user quits during a run. The dialog stays open when the run ends, because the user may want to see the result
 * first.
 */
export const QuitDialog = () => {
  const dispatch = useAppDispatch();
  const isShown = useAppSelector(({ user }) => user.showQuitDialog);
  const isWorkOver = useAppSelector(({ user }) => user.isWorkOver);
  const close = (): void => {
    dispatch(userActions.changeShowQuitDialog(false));
  };
  return (
    <ConfirmDialog
      showDialog={isShown}
      closeDialog={close}
      title="Завершение работы"
      messages={[
        isWorkOver
          ? 'Операция завершена. Выйти из приложения?'
          : 'В Кворвекс ГОСТ Почта выполняется незавершенная операция. Хотите выйти из приложения или подождать, пока операция завершится?',
      ]}
      failureText={isWorkOver ? 'Остаться' : 'Подождать'}
      failureAction={close}
      successText="Выйти"
      // After the run, `requestMain` quits without force, so that the main process asks again if another run has started.
      successAction={() => void (isWorkOver ? requestMain('quit') : dispatch(quit()))}
    />
  );
};
