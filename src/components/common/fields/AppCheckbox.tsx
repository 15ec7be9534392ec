import Checkbox, { type CheckboxProps } from '@mui/material/Checkbox';

interface AppCheckboxProps extends CheckboxProps {
  /** A red border: the user still has to tick it. */
  readonly error?: boolean;
  /** The accessible name, if there is no text beside the box. */
  readonly label?: string;
}

export const AppCheckbox = ({ error, label, slotProps, sx, ...props }: AppCheckboxProps) => (
  <Checkbox
    {...props}
    className={error ? 'Mui-error' : undefined}
    slotProps={label ? { ...slotProps, input: { 'aria-label': label } } : slotProps}
    sx={[error === true && { color: 'error.main' }, ...(Array.isArray(sx) ? sx : [sx])]}
  />
);
