import FormControl from '@mui/material/FormControl';
import type { ReactNode } from 'react';
import { Caption } from './Caption';
import { InfoHint } from './InfoHint';

export interface FieldFrameProps {
  readonly label: string;
  /** Explains the field, in the tooltip of a question mark. */
  readonly hint?: string;
  readonly disabled?: boolean;
  /** Basic width in pixels in a `FieldRow`. The fields of a line share the remaining space in the proportion of their widths. */
  readonly width?: number;
}

interface FieldFrameInside extends FieldFrameProps {
  /** Id of the caption. */
  readonly id?: string;
  readonly htmlFor?: string;
  readonly error?: boolean;
  readonly children: ReactNode;
}

/** Shows the question mark beside the caption. In the DOM it comes after the field, so that Tab reaches the field first. */
const BESIDE_CAPTION = {
  display: 'grid',
  gridTemplateColumns: 'auto minmax(0, 1fr)',
  alignContent: 'start',
  columnGap: 0.75,
  '& > *': { gridColumn: '1 / -1' },
  '& > label': { gridArea: '1 / 1' },
  '& > [role=img]': { gridArea: '1 / 2', justifySelf: 'start' },
} as const;

/** A caption with a field below it. */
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
