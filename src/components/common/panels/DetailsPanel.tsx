import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { initialUserState } from '../../../store/user/userState';
import { theme } from '../../theme/theme';
import { SidePanel, type SidePanelProps } from './SidePanel';
import { useIsNarrowWindow } from '../useIsNarrowWindow';

/** A side panel whose width is the same in all sections. The user can change it. */
export function DetailsPanel(props: Omit<SidePanelProps, 'width' | 'onWidth'>) {
  const dispatch = useAppDispatch();
  const width = useAppSelector(({ user }) => user.widthRightPanel);
  // In a narrow window, the panel is as narrow as possible unless the user has changed its width.
  const isNarrow = useIsNarrowWindow() && width === initialUserState.widthRightPanel;
  return (
    <SidePanel
      {...props}
      width={isNarrow ? theme.look.size.panelMin : width}
      onWidth={(next) => dispatch(userActions.changeWidthRightPanel(next))}
    />
  );
}
