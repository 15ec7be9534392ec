import useMediaQuery from '@mui/material/useMediaQuery';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { initialUserState } from '../../store/user/userState';
import { theme } from '../theme/theme';
import { SidePanel, type SidePanelProps } from './SidePanel';

const NARROW_WINDOW = '(max-width: 1199px)';

/** A side panel as wide as the user has made such panels in other sections. */
export function DetailsPanel(props: Omit<SidePanelProps, 'width' | 'onWidth'>) {
  const dispatch = useAppDispatch();
  const width = useAppSelector(({ user }) => user.widthRightPanel);
  // Until the user wants it wider, the list beside it gets the room that it needs.
  const isNarrow = useMediaQuery(NARROW_WINDOW) && width === initialUserState.widthRightPanel;
  return (
    <SidePanel
      {...props}
      width={isNarrow ? theme.look.size.panelMin : width}
      onWidth={(next) => dispatch(userActions.changeWidthRightPanel(next))}
    />
  );
}
