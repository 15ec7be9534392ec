/*
 * Draws one radio button per entry of a record and reports the key of the one clicked, while the
 * parent holds the selection.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';

interface RadioLinesProps<Value extends string> {
  /** For screen readers. */
  readonly label: string;
  /** If this is not among the choices, no button is selected. */
  readonly value: Value | undefined;
  readonly choices: Readonly<Record<Value, string>>;
  readonly disabled?: boolean;
  /**
   * If left out, a click changes nothing, because the selection comes from `value` alone.
   */
  readonly onChange?: (value: Value) => void;
}

/**
 * An undefined `value` becomes an empty string, which keeps the group controlled from the first
 * render.
 */
export const RadioLines = <Value extends string>({
  label,
  value,
  choices,
  disabled,
  onChange,
}: RadioLinesProps<Value>) => (
  <RadioGroup aria-label={label} value={value ?? ''} onChange={(_, chosen) => onChange?.(chosen as Value)}>
    {Object.entries<string>(choices).map(([choice, text]) => (
      <FormControlLabel
        key={choice}
        value={choice}
        label={text}
        control={<Radio />}
        disabled={disabled}
        sx={{ width: 'fit-content', py: '2px', m: '0 0 0 -9px' }}
      />
    ))}
  </RadioGroup>
);
