import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { quit } from '../../store/user/closeTabs';
import { userActions } from '../../store/user/userSlice';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';

/** Asked when the user quits while work is under way. Once that is done he decides: he may want to see what has come of it. */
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
      // Something else may have begun since the work was over: then he is asked again.
      successAction={() => void (isWorkOver ? requestMain('quit') : dispatch(quit()))}
    />
  );
};
