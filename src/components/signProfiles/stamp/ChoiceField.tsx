/*
 * Draws a captioned drop-down list whose entries come from a record of values and their titles, in
 * the order of its keys. The caller owns the value and gets the new one through onChange.
 */
import FormControl from '@mui/material/FormControl';
import MenuItem from '@mui/material/MenuItem';
import Select from '@mui/material/Select';
import { useId } from 'react';
import { Caption } from './Caption';

interface ChoiceFieldProps<Value extends string> {
  readonly label: string;
  readonly value: Value;
  /**
   * Partial, so a caller can leave out values that do not apply at the moment.
   */
  readonly choices: Readonly<Partial<Record<Value, string>>>;
  readonly disabled?: boolean;
  readonly onChange: (value: Value) => void;
}

/** One of a few values, under its caption. A value that is not offered is shown as nothing. */
export function ChoiceField<Value extends string>({
  label,
  value,
  choices,
  disabled,
  onChange,
}: ChoiceFieldProps<Value>) {
  // Ties the caption to the list, which gives the list its accessible name.
  const id = useId();
  return (
    <FormControl fullWidth disabled={disabled} sx={{ minWidth: 0 }}>
      <Caption id={id}>{label}</Caption>
      <Select
        labelId={id}
        value={value in choices ? value : ''}
        onChange={({ target }) => onChange(target.value as Value)}
      >
        {Object.entries<string | undefined>(choices).map(([choice, title]) => (
          <MenuItem key={choice} value={choice}>
            {title}
          </MenuItem>
        ))}
      </Select>
    </FormControl>
  );
}
