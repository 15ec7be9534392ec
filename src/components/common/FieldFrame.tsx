import FormControl from '@mui/material/FormControl';
import type { ReactNode } from 'react';
import { Caption } from './Caption';
import { InfoHint } from './InfoHint';

export interface FieldFrameProps {
  readonly label: string;
  /** Explains the field, behind a question mark. */
  readonly hint?: string;
  readonly disabled?: boolean;
  /** In a `FieldRow`: how wide it is in pixels; the fields of a line share what is left in this proportion. */
  readonly width?: number;
}

interface FieldFrameInside extends FieldFrameProps {
  /** The caption's own id, or that of the field. */
  readonly id?: string;
  readonly htmlFor?: string;
  readonly error?: boolean;
  readonly children: ReactNode;
}

/** A field under its caption. */
export const FieldFrame = ({
  label,
  hint,
  disabled,
  width,
  id,
  htmlFor,
  error,
  children,
}: FieldFrameInside) => (
  <FormControl
    {...{ disabled, error }}
    fullWidth={!width}
    sx={{ minWidth: 0, flex: width && `${width} 1 ${width}px` }}
  >
    <div style={{ display: 'flex', gap: 6 }}>
      <Caption {...{ id, htmlFor }} sx={disabled ? { color: 'text.disabled' } : undefined}>
        {label}
      </Caption>
      {hint && <InfoHint text={hint} />}
    </div>
    {children}
  </FormControl>
);
