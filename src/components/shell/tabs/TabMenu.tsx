import Divider from '@mui/material/Divider';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { saveHomeTabToDb } from '../../../store/requests/userParams';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { UserTab } from '../../../store/user/userState';
import { useAreas } from '../joinAreas';
import { useCloseTabs } from './useCloseTabs';

/** Position of the open context menu. The menu is closed while the coordinates are null. */
export interface TabMenuPlace {
  readonly mouseX: number | null;
  readonly mouseY: number | null;
  /** Identifies the tab. Its index may change while the menu is open. */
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
  // The tab may close while its menu is open, for instance when its letter is sent.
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
      // A second right click closes the menu, wherever the pointer is.
      onContextMenu={close}
      // No fade-out, because the entries change as soon as one is chosen.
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
