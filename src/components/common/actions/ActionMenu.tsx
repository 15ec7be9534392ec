import Divider from '@mui/material/Divider';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import Switch from '@mui/material/Switch';
import Typography from '@mui/material/Typography';
import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useState } from 'react';
import { ignoreDoubleClick } from './ignoreDoubleClick';
import { unlessDoubleClick } from '../dialogs/unlessDoubleClick';

/** What can be done, as a button or as an entry of a menu. */
export interface MenuAction {
  readonly icon?: ReactNode;
  readonly text: string;
  /** In a menu: a second line that tells more. */
  readonly note?: string;
  readonly action?: (event: MouseEvent<HTMLElement>) => void;
  readonly disabled?: boolean;
  /** Opens a menu of these in place of doing something itself. */
  readonly entries?: readonly MenuAction[];
  /** In a menu: a switch, which leaves the menu open. */
  readonly isOn?: boolean;
  /** In a menu: a line parts it from the entries before. */
  readonly beginsGroup?: boolean;
}

interface ActionMenuProps {
  readonly list: readonly MenuAction[];
  /** The menu is open while there is one. */
  readonly anchor: HTMLElement | null;
  readonly close: () => void;
  /** Opens at the right of the anchor in place of below it. */
  readonly isBeside?: boolean;
  /** After an entry was chosen; `close` alone when left out. */
  readonly closeAll?: () => void;
}

export function ActionMenu({ list, anchor, close, isBeside, closeAll = close }: ActionMenuProps) {
  const [inner, setInner] = useState<{ readonly text: string; readonly anchor: HTMLElement }>();
  const [timesLeft, setTimesLeft] = useState(0);
  // An entry may lead to another tab. Else the menu would fade away once this one is back, and take the next click.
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

  /** The arrows lead into an entry's own menu and out of it again. */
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
        // Clicks in the menu do not reach what it was opened in.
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
          // What stood before it may be shown as buttons outside the menu.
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
