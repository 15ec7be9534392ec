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

/** The hint comes last, so that Tab leads from one field to the next; it stands beside the caption. */
const BESIDE_CAPTION = {
  display: 'grid',
  gridTemplateColumns: 'auto minmax(0, 1fr)',
  alignContent: 'start',
  columnGap: 0.75,
  '& > *': { gridColumn: '1 / -1' },
  '& > label': { gridArea: '1 / 1' },
  '& > [role=img]': { gridArea: '1 / 2', justifySelf: 'start' },
} as const;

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
    sx={{ minWidth: 0, flex: width && `${width} 1 ${width}px`, ...(hint && BESIDE_CAPTION) }}
  >
    <Caption {...{ id, htmlFor }}>{label}</Caption>
    {children}
    {hint && <InfoHint text={hint} />}
  </FormControl>
);
