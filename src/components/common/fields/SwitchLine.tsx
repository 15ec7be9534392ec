/*
 * Puts a switch and its label on one line; an undefined `checked` counts as off, so the switch
 * stays controlled.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';

interface SwitchLineProps {
  readonly label: string;
  readonly checked: boolean | undefined;
  readonly disabled?: boolean;
  /**
   * Receives no new state: the parent has to invert its own value.
   */
  readonly onChange?: () => void;
}

export const SwitchLine = ({ label, checked = false, disabled, onChange }: SwitchLineProps) => (
  <FormControlLabel
    control={<Switch checked={checked} sx={{ mr: 1 }} onChange={onChange} />}
    {...{ label, disabled }}
    sx={{ display: 'flex', width: 'fit-content', py: 1, m: 0 }}
  />
);
