import Button, { type ButtonProps } from '@mui/material/Button';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { ActionMenu, type MenuAction } from './ActionMenu';

/** A toolbar button for one action, or for a menu if the action has `entries`. */
export function ToolbarButton({
  text,
  icon,
  action,
  disabled,
  entries,
  ...props
}: MenuAction & Pick<ButtonProps, 'className'>) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // Highlights the button while a switch in its menu is on.
  const isOn = entries?.some((entry) => entry.isOn);
  return (
    <>
      <Button
        {...props}
        variant="text"
        startIcon={icon}
        endIcon={entries && <ChevronDown size={18} />}
        disabled={disabled}
        aria-haspopup={entries && 'menu'}
        aria-expanded={entries && anchor !== null}
        sx={[
          isOn === true && { color: 'text.primary', fontWeight: 500 },
          anchor !== null && { color: 'text.primary', backgroundColor: 'background.paper' },
        ]}
        onClick={entries ? (event) => setAnchor(event.currentTarget) : action}
      >
        {text}
      </Button>
      {entries && <ActionMenu list={entries} anchor={anchor} close={() => setAnchor(null)} />}
    </>
  );
}
