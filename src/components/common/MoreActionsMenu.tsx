/*
 * Shows one icon button and the menu it opens. The clicked element, held in state, is both the
 * anchor and the open flag, so null means closed. Choosing an entry runs its action and then
 * closes the menu.
 */
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { Ellipsis } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { AppIconButton } from './AppIconButton';
import { unlessDoubleClick } from './unlessDoubleClick';

export interface MenuAction {
  readonly icon?: ReactNode;
  /**
   * Also the React key of the entry, so texts must be unique within one list.
   */
  readonly text: string;
  readonly action: (event: MouseEvent<HTMLElement>) => void;
  readonly disabled?: boolean;
}

/** Three dots that open a menu of what has no button of its own. */
export function MoreActionsMenu({ list }: { readonly list: readonly MenuAction[] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const close = (): void => setAnchor(null);
  return (
    <>
      <AppIconButton
        title="Ещё"
        icon={<Ellipsis />}
        clickAction={(event) => {
          // Keeps the click that opens the menu from also triggering a handler around the button.
          event.stopPropagation();
          setAnchor(event.currentTarget);
        }}
      />
      <Menu
        open={anchor !== null}
        anchorEl={anchor}
        onClose={unlessDoubleClick(close)}
        // Clicks in the menu do not reach what the button stands in.
        onClick={(event) => event.stopPropagation()}
        anchorOrigin={{ vertical: 44, horizontal: 'left' }}
      >
        {list.map(({ icon, text, action, disabled }) => (
          <MenuItem
            key={text}
            disabled={disabled}
            onClick={(event) => {
              // The action runs before the menu closes; if it throws, `close` is not reached and
              // the menu stays open.
              action(event);
              close();
            }}
          >
            {icon}
            {text}
          </MenuItem>
        ))}
      </Menu>
    </>
  );
}
