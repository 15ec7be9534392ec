import Divider from '@mui/material/Divider';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { saveHomeTabToDb } from '../../../store/requests/userParams';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { useAreas } from '../joinAreas';

/** Where the menu of a tab is open; closed while there is no place. */
export interface TabMenuPlace {
  readonly mouseX: number | null;
  readonly mouseY: number | null;
  readonly index: number;
}

export const TAB_CONTEXT_MENU_CLOSED: TabMenuPlace = { mouseX: null, mouseY: null, index: 0 };

export const TabMenu = ({ place, close }: { readonly place: TabMenuPlace; readonly close: () => void }) => {
  const dispatch = useAppDispatch();
  const { canBeHome } = useAreas();
  const tab = useAppSelector(({ user }) => user.userTabs[place.index]);
  const homeRoute = useAppSelector(({ user }) => user.homeTab.route);
  const { mouseX, mouseY, index } = place;
  const isOpen = mouseX !== null && mouseY !== null;
  const isOffered = tab !== undefined && tab.route !== homeRoute && canBeHome(tab.route);

  const choose = (action: () => void) => () => {
    close();
    action();
  };

  return (
    <Menu
      open={isOpen}
      onClose={close}
      // A second right click puts the menu away, wherever it is made.
      onContextMenu={close}
      // Its entries depend on what has been chosen: while it faded away they would change.
      transitionDuration={{ exit: 0 }}
      anchorReference="anchorPosition"
      anchorPosition={isOpen ? { left: mouseX - 2, top: mouseY - 4 } : undefined}
    >
      {isOffered && [
        <MenuItem
          key="home"
          onClick={choose(() => {
            dispatch(userActions.setHomeTab(index));
            void saveHomeTabToDb(JSON.stringify(tab));
          })}
        >
          Сделать главной
        </MenuItem>,
        <Divider component="li" key="line" />,
      ]}
      <MenuItem onClick={choose(() => dispatch(userActions.deleteAllExceptThisTab(index)))}>
        Закрыть другие вкладки
      </MenuItem>
      <MenuItem onClick={choose(() => dispatch(userActions.deleteTabsStartingFromIndex(index + 1)))}>
        Закрыть вкладки справа
      </MenuItem>
      <MenuItem onClick={choose(() => dispatch(userActions.deleteTabsStartingFromIndex(0)))}>
        Закрыть все вкладки
      </MenuItem>
    </Menu>
  );
};
