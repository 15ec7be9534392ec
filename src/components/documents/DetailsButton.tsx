import { PanelRight } from 'lucide-react';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { AppIconButton } from '../common/actions/AppIconButton';

/** Shows and hides the details panel beside lists of files, in all tabs at once. */
export function DetailsButton() {
  const dispatch = useAppDispatch();
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  return (
    <AppIconButton
      title="Подробно"
      icon={<PanelRight />}
      isOn={isPanelShown}
      clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
    />
  );
}
