import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { initialUserState } from '../../../store/user/userState';
import { theme } from '../../theme/theme';
import { SidePanel, type SidePanelProps } from './SidePanel';
import { useIsNarrowWindow } from '../useIsNarrowWindow';

/** A side panel that the user can resize. All `DetailsPanel`s have the same width, in every section. */
export function DetailsPanel(props: Omit<SidePanelProps, 'width' | 'onWidth'>) {
  const dispatch = useAppDispatch();
  const width = useAppSelector(({ user }) => user.widthRightPanel);
  // In a narrow window, the panel is as narrow as possible, so that the list beside it has enough space. A width that the user
  // has chosen is kept.
  const isNarrow = useIsNarrowWindow() && width === initialUserState.widthRightPanel;
  return (
    <SidePanel
      {...props}
      width={isNarrow ? theme.look.size.panelMin : width}
      onWidth={(next) => dispatch(userActions.changeWidthRightPanel(next))}
    />
  );
}
