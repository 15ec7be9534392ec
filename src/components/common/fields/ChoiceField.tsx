/*
 * Builds a menu from a record of choices, one item per key, and passes the chosen key to
 * `onChange`; the parent keeps the selection. With `notes`, an item also holds its explanation, so
 * `renderValue` puts just the title into the closed field, which would otherwise show the note as
 * well.
 */
import ListItemText from '@mui/material/ListItemText';
import MenuItem from '@mui/material/MenuItem';
import Select from '@mui/material/Select';
import { useId } from 'react';
import { FieldFrame, type FieldFrameProps } from './FieldFrame';

interface ChoiceFieldProps<Value extends string> extends FieldFrameProps {
  readonly value: Value;
  /**
   * Items follow the key order of the object, where integer-like keys come first: `{ b, 2, 1 }` is
   * listed as 1, 2, b.
   */
  readonly choices: Readonly<Partial<Record<Value, string>>>;
  /** Explanations of the choices, shown in grey below them. */
  readonly notes?: Readonly<Partial<Record<Value, string>>>;
  readonly onChange: (value: Value) => void;
}

const BELOW = {
  anchorOrigin: { vertical: 'bottom', horizontal: 'left' },
  transformOrigin: { vertical: 'top', horizontal: 'left' },
} as const;

/** A select field with a caption. If `value` is not among the choices, the field is empty. */
export function ChoiceField<Value extends string>({
  value,
  choices,
  notes,
  onChange,
  ...frame
}: ChoiceFieldProps<Value>) {
  // Shared by the caption and `labelId`, which gives the select its accessible name.
  const id = useId();
  return (
    <FieldFrame {...frame} id={id}>
      <Select
        labelId={id}
        value={value in choices ? value : ''}
        renderValue={notes && ((chosen) => choices[chosen as Value])}
        MenuProps={BELOW}
        onChange={({ target }) => onChange(target.value as Value)}
      >
        {Object.entries<string | undefined>(choices).map(([choice, title]) => (
          <MenuItem key={choice} value={choice} sx={notes && { height: 56 }}>
            {notes ? <ListItemText primary={title} secondary={notes[choice as Value]} /> : title}
          </MenuItem>
        ))}
      </Select>
    </FieldFrame>
  );
}
