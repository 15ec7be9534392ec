import { useAppDispatch, useAppSelector } from '../../store/state';
import { quit } from '../../store/user/closeTabs';
import { userActions } from '../../store/user/userSlice';
import { ConfirmDialog } from '../common/ConfirmDialog';

/** Asked when the user quits while work is under way. */
export const QuitDialog = () => {
  const dispatch = useAppDispatch();
  const isShown = useAppSelector(({ user }) => user.showQuitDialog);
  const close = (): void => {
    dispatch(userActions.changeShowQuitDialog(false));
  };
  return (
    <ConfirmDialog
      showDialog={isShown}
      closeDialog={close}
      title="Завершение работы"
      messages={[
        'В Кворвекс ГОСТ Почта выполняется незавершенная операция. Хотите выйти из приложения или подождать, пока операция завершится?',
      ]}
      failureText="Подождать"
      failureAction={close}
      successText="Выйти"
      successAction={() => dispatch(quit())}
    />
  );
};
