import Divider from '@mui/material/Divider';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { saveHomeTabToDb } from '../../../store/requests/userParams';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { UserTab } from '../../../store/user/userState';
import { useAreas } from '../joinAreas';
import { useCloseTabs } from './useCloseTabs';

/** Where the menu of a tab is open; closed while there is no place. */
export interface TabMenuPlace {
  readonly mouseX: number | null;
  readonly mouseY: number | null;
  /** The tab itself: its place may be another one's by then. */
  readonly route: string;
}

export const TAB_CONTEXT_MENU_CLOSED: TabMenuPlace = { mouseX: null, mouseY: null, route: '' };

const routesOf = (tabs: readonly UserTab[]): string[] => tabs.map(({ route }) => route);

export const TabMenu = ({ place, close }: { readonly place: TabMenuPlace; readonly close: () => void }) => {
  const dispatch = useAppDispatch();
  const { canBeHome } = useAreas();
  const closeTabs = useCloseTabs();
  const tabs = useAppSelector(({ user }) => user.userTabs);
  const homeRoute = useAppSelector(({ user }) => user.homeTab.route);
  const { mouseX, mouseY, route } = place;
  const index = tabs.findIndex((one) => one.route === route);
  const tab = tabs[index];
  // A letter that has gone out closes its tab behind the open menu.
  const isOpen = mouseX !== null && mouseY !== null && tab !== undefined;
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
      // The entries depend on what has been chosen: while the menu faded away they would change.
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
      <MenuItem
        onClick={choose(() => closeTabs({ routes: routesOf(tabs.toSpliced(index, 1)), shown: route }))}
      >
        Закрыть другие вкладки
      </MenuItem>
      <MenuItem onClick={choose(() => closeTabs({ routes: routesOf(tabs.slice(index + 1)), shown: route }))}>
        Закрыть вкладки справа
      </MenuItem>
      <MenuItem onClick={choose(() => closeTabs({ routes: routesOf(tabs) }))}>Закрыть все вкладки</MenuItem>
    </Menu>
  );
};
