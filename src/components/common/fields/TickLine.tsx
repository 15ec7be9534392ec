import FormControlLabel from '@mui/material/FormControlLabel';
import { AppCheckbox } from './AppCheckbox';

interface TickLineProps {
  readonly label: string;
  readonly checked: boolean | undefined;
  readonly disabled?: boolean;
  /** Shows a red border, because the user still has to tick the box. */
  readonly error?: boolean;
  readonly onChange?: () => void;
}

/** A check box with a label, aligned with the fields above and below it. */
export const TickLine = ({ label, checked = false, disabled, error, onChange }: TickLineProps) => (
  <FormControlLabel
    control={<AppCheckbox {...{ checked, error, onChange }} />}
    {...{ label, disabled }}
    sx={{ ml: '-9px', mr: 0 }}
  />
);
