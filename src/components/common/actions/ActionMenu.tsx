import Divider from '@mui/material/Divider';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import Switch from '@mui/material/Switch';
import Typography from '@mui/material/Typography';
import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useState } from 'react';
import { ignoreDoubleClick } from './ignoreDoubleClick';
import { unlessDoubleClick } from '../dialogs/unlessDoubleClick';

/** An action that is shown as a button or as a menu entry. */
export interface MenuAction {
  readonly icon?: ReactNode;
  readonly text: string;
  /** A second line with details, in menus only. */
  readonly note?: string;
  readonly action?: (event: MouseEvent<HTMLElement>) => void;
  readonly disabled?: boolean;
  /** The entries of a submenu, which opens instead of calling `action`. */
  readonly entries?: readonly MenuAction[];
  /** Turns a menu entry into a switch. The menu stays open when it is clicked. */
  readonly isOn?: boolean;
  /** Draws a line above the entry, in menus only. */
  readonly beginsGroup?: boolean;
}

interface ActionMenuProps {
  readonly list: readonly MenuAction[];
  /** The menu is open while this is not null. */
  readonly anchor: HTMLElement | null;
  readonly close: () => void;
  /** Opens the menu to the right of the anchor instead of below it. */
  readonly isBeside?: boolean;
  /** For submenus: closes all menus after an entry was chosen. Default: `close`. */
  readonly closeAll?: () => void;
}

export function ActionMenu({ list, anchor, close, isBeside, closeAll = close }: ActionMenuProps) {
  const [inner, setInner] = useState<{ readonly text: string; readonly anchor: HTMLElement }>();
  const [timesLeft, setTimesLeft] = useState(0);
  // If an entry opens another tab, React runs this cleanup before the menu has faded out. The new `key` removes the menu, which
  // would otherwise take the first click when the user returns to this tab.
  useEffect(() => () => setTimesLeft((times) => times + 1), []);
  const leaveInner = (): void => setInner(undefined);
  const entries = list.find(({ text }) => text === inner?.text)?.entries;

  function choose({ text, action, entries: own, isOn }: MenuAction, event: MouseEvent<HTMLElement>): void {
    if (own) {
      setInner({ text, anchor: event.currentTarget });
      return;
    }
    action?.(event);
    if (isOn === undefined) closeAll();
  }

  /** The right arrow key opens a submenu, the left one closes it. */
  function pressKey(event: KeyboardEvent<HTMLElement>): void {
    const item = (event.target as Element).closest<HTMLElement>('[aria-haspopup=menu]');
    if (event.key === 'ArrowRight' && item) item.click();
    else if (event.key === 'ArrowLeft' && isBeside) close();
  }

  return (
    <>
      <Menu
        key={timesLeft}
        open={anchor !== null}
        anchorEl={anchor}
        onClose={unlessDoubleClick(close)}
        onKeyDown={pressKey}
        // React would pass clicks in the menu to the element around the button that opened it, such as a table row.
        onClick={(event) => event.stopPropagation()}
        anchorOrigin={
          isBeside ? { vertical: 'top', horizontal: 'right' } : { vertical: 'bottom', horizontal: 'left' }
        }
        slotProps={{ paper: { sx: { mt: isBeside ? -0.5 : 1, maxWidth: 440 } } }}
      >
        {list.flatMap((entry, i) => {
          const { icon, text, note, disabled, isOn, beginsGroup } = entry;
          const isSwitch = isOn !== undefined;
          const item = (
            <MenuItem
              key={text}
              disabled={disabled}
              role={isSwitch ? 'menuitemcheckbox' : undefined}
              aria-checked={isOn}
              aria-haspopup={entry.entries && 'menu'}
              aria-expanded={entry.entries && inner?.text === text}
              {...(!isSwitch && ignoreDoubleClick)}
              onClick={(event) => choose(entry, event)}
            >
              {icon}
              <span style={{ flex: 1, overflow: 'hidden', textOverflow: 'ellipsis' }}>
                {text}
                {note && (
                  <Typography variant="caption" noWrap sx={{ display: 'block', color: 'text.secondary' }}>
                    {note}
                  </Typography>
                )}
              </span>
              {isSwitch && <Switch checked={isOn} tabIndex={-1} sx={{ ml: 8, pointerEvents: 'none' }} />}
              {entry.entries && <ChevronRight size={18} aria-hidden />}
            </MenuItem>
          );
          // No line above the first entry. It may begin a group if the group before it is shown as buttons outside the menu.
          return beginsGroup && i > 0 ? [<Divider component="li" key={`before ${text}`} />, item] : [item];
        })}
      </Menu>
      {entries && (
        <ActionMenu
          list={entries}
          anchor={inner!.anchor}
          close={leaveInner}
          closeAll={() => {
            leaveInner();
            closeAll();
          }}
          isBeside
        />
      )}
    </>
  );
}
