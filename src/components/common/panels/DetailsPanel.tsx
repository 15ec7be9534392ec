import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { initialUserState } from '../../../store/user/userState';
import { theme } from '../../theme/theme';
import { SidePanel, type SidePanelProps } from './SidePanel';
import { useIsNarrowWindow } from '../useIsNarrowWindow';

/** A side panel as wide as the user has made such panels in other sections. */
export function DetailsPanel(props: Omit<SidePanelProps, 'width' | 'onWidth'>) {
  const dispatch = useAppDispatch();
  const width = useAppSelector(({ user }) => user.widthRightPanel);
  // Until the user wants it wider, the list beside it gets the room that it needs.
  const isNarrow = useIsNarrowWindow() && width === initialUserState.widthRightPanel;
  return (
    <SidePanel
      {...props}
      width={isNarrow ? theme.look.size.panelMin : width}
      onWidth={(next) => dispatch(userActions.changeWidthRightPanel(next))}
    />
  );
}
