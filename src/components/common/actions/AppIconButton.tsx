import IconButton from '@mui/material/IconButton';
import type { MouseEvent, ReactNode, Ref } from 'react';
import { AppTooltip } from '../text/AppTooltip';

interface AppIconButtonProps {
  readonly clickAction?: (event: MouseEvent<HTMLElement>) => void;
  /** Tooltip and accessible name. */
  readonly title: string;
  /** The accessible name, where it says more than the tooltip. */
  readonly name?: string;
  readonly icon: ReactNode;
  readonly disabled?: boolean;
  readonly small?: boolean;
  /** For a button that opens something and closes it again. */
  readonly isOn?: boolean;
  readonly className?: string;
  readonly buttonRef?: Ref<HTMLButtonElement>;
  /** A button of the journal's head stands further from its neighbour. */
  readonly type?: 'journal';
}

export const AppIconButton = ({
  clickAction,
  title,
  name = title,
  icon,
  disabled,
  small,
  isOn,
  className,
  buttonRef,
  type,
}: AppIconButtonProps) => (
  <AppTooltip id="customButtonTooltip" title={title} placement={title === 'Настройки' ? 'right' : undefined}>
    {/* A disabled button hears no pointer: the wrapper shows its tooltip. The name belongs to the button alone. */}
    <span
      aria-label={undefined}
      style={{ display: 'inline-flex', marginLeft: type === 'journal' ? 16 : undefined }}
    >
      <IconButton
        ref={buttonRef}
        aria-label={name}
        aria-pressed={isOn}
        sx={({ look }) => (isOn ? { color: look.icon.hover } : {})}
        size={small ? 'small' : 'medium'}
        {...{ disabled, className }}
        onClick={clickAction}
      >
        {icon}
      </IconButton>
    </span>
  </AppTooltip>
);
