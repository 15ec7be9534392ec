import Popover from '@mui/material/Popover';
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelHead } from '../../common/panels/PanelHead';

const Trigger = styled('button')(({ theme: { look } }) => ({
  all: 'unset',
  display: 'flex',
  cursor: 'pointer',
  '&:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
}));

interface MarkPopoverProps {
  /** Accessible name of the mark, if it differs from the title. */
  readonly label?: string;
  readonly title: string;
  readonly icon: ReactNode;
  readonly className?: string;
  readonly children: (close: () => void) => ReactNode;
}

/** Icon button of a letter that opens a popover with details. */
export function MarkPopover({ title, label = title, icon, className, children }: MarkPopoverProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const close = (): void => setAnchor(null);
  return (
    // Clicks in the popover also bubble up to the row of the list, which would open the letter.
    <span onClick={(event) => event.stopPropagation()}>
      <Trigger
        type="button"
        aria-label={label}
        className={className}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        {icon}
      </Trigger>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={close}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
      >
        <PanelHead title={title}>
          <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
        </PanelHead>
        {children(close)}
      </Popover>
    </span>
  );
}
