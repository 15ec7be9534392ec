import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { SidePanel, type SidePanelProps } from './SidePanel';

/** A side panel as wide as the user has made such panels in other sections. */
export function DetailsPanel(props: Omit<SidePanelProps, 'width' | 'onWidth'>) {
  const dispatch = useAppDispatch();
  const width = useAppSelector(({ user }) => user.widthRightPanel);
  return (
    <SidePanel
      {...props}
      width={width}
      onWidth={(next) => dispatch(userActions.changeWidthRightPanel(next))}
    />
  );
}
