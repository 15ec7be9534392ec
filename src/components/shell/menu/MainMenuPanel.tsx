/*
 * Draws the main menu as a drawer, with the sections from `useAreas` at the top and the quit entry
 * at the bottom. Choosing a section dispatches a tab action and closes the panel, while choosing a
 * home section changes the store, starts a save and leaves the panel open. The marks on the rows
 * follow the current, home and start routes in the store, so they change as soon as an action
 * does. The parent owns the open state, and the panel can only ask to be closed.
 */
import ButtonBase from '@mui/material/ButtonBase';
import Drawer from '@mui/material/Drawer';
import { styled } from '@mui/material/styles';
import { House, LogOut, type LucideIcon, Menu, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { requestMain } from '../../../store/requests/requestMain';
import { saveHomeTabToDb } from '../../../store/requests/userParams';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectCurrentRoute } from '../../../store/user/selectors';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { AppTooltip } from '../../common/text/AppTooltip';
import { LETS_CLICKS_THROUGH, useClickOutside } from '../../common/panels/useClickOutside';
import type { MenuSection } from '../area';
import { useAreas } from '../joinAreas';

const PANEL_PX = 360;

/**
 * The left padding and the 14 px gap repeat those of `Row`, so the heading starts in line with the
 * entries below it. Change them together.
 */
const Head = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.h6,
  display: 'flex',
  alignItems: 'center',
  height: look.size.topBar,
  padding: `0 8px 0 ${look.size.railCentre - 10}px`,
  '& h2': { all: 'unset', flex: 1, marginLeft: 14 },
}));

/**
 * The house is placed against the entry and centred by half the height difference: a 48 px row
 * with a 32 px button would give a `top` of 8. An offered house is hidden with `opacity`, not
 * `display`, so the Tab key can still reach it, and `:focus-within` then reveals it.
 */
const Entry = styled('li')(({ theme: { look, palette } }) => ({
  position: 'relative',
  '& .house': {
    position: 'absolute',
    right: 8,
    top: (look.size.menuRow - look.size.iconButton) / 2,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: look.size.iconButton,
    height: look.size.iconButton,
    color: palette.text.secondary,
  },
  '& .offer': { opacity: 0 },
  '&:hover .offer, &:focus-within .offer': { opacity: 1 },
}));

const Row = styled(ButtonBase)(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  justifyContent: 'flex-start',
  gap: 14,
  width: '100%',
  height: look.size.menuRow,
  paddingLeft: look.size.railCentre - 10,
  color: palette.text.primary,
  '& svg': { color: look.icon.rest },
  '&:hover': { backgroundColor: look.row.selected },
  '&[aria-current=page], &[aria-current=page] svg': { color: palette.primary.main },
  '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
}));

const MenuRow = ({
  icon: Icon,
  label,
  isCurrent,
  onClick,
}: {
  readonly icon: LucideIcon;
  readonly label: string;
  readonly isCurrent?: boolean;
  readonly onClick: () => void;
}) => (
  <Row aria-current={isCurrent ? 'page' : undefined} onClick={onClick}>
    <Icon aria-hidden />
    {label}
  </Row>
);

/** Moves the focus through the entries with the up and down arrow keys. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Other keys give undefined here and return before `preventDefault`, so Enter, Tab and Escape
  // keep their usual effect.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  // Matches only buttons directly under an `li`, which leaves out the house buttons inside their
  // spans. The quit entry is included, although it is in a second list.
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('li > button')];
  // Looks in the whole entry, so a focused house button counts as its row. With 5 rows, "down"
  // from index 4 gives 5 % 5 = 0, the first row. "Up" from index 0 gives -1, which `at` reads as
  // the last row.
  const index = rows.findIndex((row) => row.parentElement?.contains(document.activeElement));
  // If no entry has the focus, "up" goes to the last one.
  rows.at(index === -1 && step === -1 ? -1 : (index + step) % rows.length)?.focus();
}

interface MainMenuPanelProps {
  readonly isOpen: boolean;
  readonly handleCloseRoutesPanel: () => void;
}

/** Lists the sections of the program. The user can also choose the home section here, or quit. */
export const MainMenuPanel = ({ isOpen, handleCloseRoutesPanel }: MainMenuPanelProps) => {
  const dispatch = useAppDispatch();
  const { menu, canBeHome } = useAreas();
  const current = useAppSelector(selectCurrentRoute);
  const homeRoute = useAppSelector(({ user }) => user.homeTab.route);
  // Together with `homeRoute` this decides the house on a row. The home section has a fixed house,
  // unless it is also the start section. Another section offers a button if `canBeHome` allows it.
  const startTabRoute = useAppSelector(({ user }) => user.startTabRoute);

  // The start section gets no new tab: it is shown by setting the current tab to -1. Other
  // sections go through `createNewTab`.
  const open = ({ route, label }: MenuSection): void => {
    dispatch(
      route === startTabRoute ? userActions.setCurrentTab(-1) : userActions.createNewTab({ route, label }),
    );
    handleCloseRoutesPanel();
  };

  // The store changes first, so the house moves to the new row at once. The save runs on its own
  // and nothing here waits for it.
  const makeHome = ({ route, label }: MenuSection): void => {
    dispatch(userActions.setHomeTab({ route, label }));
    void saveHomeTabToDb(JSON.stringify({ route, label }));
  };

  // The result becomes the ref of the drawer's paper below, which ties the hook to the visible
  // panel and not to the full-screen root around it.
  const panel = useClickOutside(isOpen, handleCloseRoutesPanel);
  return (
    <Drawer
      open={isOpen}
      onClose={handleCloseRoutesPanel}
      onKeyDown={moveFocus}
      slotProps={{
        root: { sx: LETS_CLICKS_THROUGH },
        backdrop: { invisible: true },
        paper: {
          ref: panel,
          'aria-label': 'Меню',
          // The panel starts below the tab strip and leaves it uncovered. `height: 'auto'`
          // replaces the drawer's own full height, which together with `top` would push the lower
          // end, with the quit entry, out of the window.
          sx: ({ look }) => ({
            width: PANEL_PX,
            top: look.size.tabStrip,
            height: 'auto',
            bottom: 0,
            borderRadius: `0 ${look.radius.floating}px ${look.radius.floating}px 0`,
          }),
        },
      }}
    >
      <Head>
        <Menu aria-hidden />
        <h2>Меню</h2>
        <AppIconButton title="Закрыть" icon={<X />} clickAction={handleCloseRoutesPanel} />
      </Head>
      <nav style={{ flex: 1, display: 'flex', flexDirection: 'column' }}>
        <ul style={{ flex: 1, margin: 0, padding: 0, listStyle: 'none' }}>
          {menu.map((section) => (
            <Entry key={section.route}>
              <MenuRow {...section} isCurrent={section.route === current} onClick={() => open(section)} />
              {section.route === homeRoute && section.route !== startTabRoute && (
                <AppTooltip title="Главное приложение">
                  <span className="house" role="img">
                    <House size={18} />
                  </span>
                </AppTooltip>
              )}
              {section.route !== homeRoute && canBeHome(section.route) && (
                <span className="house offer">
                  <AppIconButton
                    title="Сделать главным"
                    icon={<House size={18} />}
                    clickAction={() => makeHome(section)}
                  />
                </span>
              )}
            </Entry>
          ))}
        </ul>
        <ul style={{ margin: 0, padding: '0 0 12px', listStyle: 'none' }}>
          <Entry>
            <MenuRow
              icon={LogOut}
              label="Выход"
              onClick={() => {
                handleCloseRoutesPanel();
                void requestMain('quit');
              }}
            />
          </Entry>
        </ul>
      </nav>
    </Drawer>
  );
};
