import IconButton from '@mui/material/IconButton';
import type { MouseEvent, ReactNode, Ref } from 'react';
import { AppTooltip } from '../text/AppTooltip';

interface AppIconButtonProps {
  readonly clickAction?: (event: MouseEvent<HTMLElement>) => void;
  /** Tooltip and accessible name. */
  readonly title: string;
  /** The accessible name, if it differs from the tooltip. */
  readonly name?: string;
  readonly icon: ReactNode;
  readonly disabled?: boolean;
  readonly small?: boolean;
  /** Shows the button as pressed, for buttons that open and close something. */
  readonly isOn?: boolean;
  readonly className?: string;
  readonly buttonRef?: Ref<HTMLButtonElement>;
  /** Adds space before the button. */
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
    {/* Disabled buttons receive no pointer events, so the tooltip belongs to this wrapper. Without `aria-label`, MUI would give
        the wrapper the accessible name, which only the button needs. */}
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
