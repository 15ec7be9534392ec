import FormHelperText from '@mui/material/FormHelperText';
import OutlinedInput, { type OutlinedInputProps } from '@mui/material/OutlinedInput';
import { type ComponentProps, useId } from 'react';
import { FieldError } from './FieldError';
import { FieldFrame, type FieldFrameProps } from './FieldFrame';

interface InputFieldProps
  extends FieldFrameProps, Pick<OutlinedInputProps, 'type' | 'placeholder' | 'endAdornment' | 'autoFocus'> {
  readonly value: string;
  /** Error message below the field. */
  readonly error?: string;
  /** In characters. Longer text cannot be typed. */
  readonly maxLength?: number;
  /** Turns the field into a text area with at least so many lines, which the user can enlarge. */
  readonly minRows?: number;
  /** Attributes of the `input` element, such as handlers for pasted text. */
  readonly inputProps?: ComponentProps<'input'>;
  readonly onChange: (text: string) => void;
}

export function InputField({
  value,
  error,
  maxLength,
  minRows,
  inputProps,
  type,
  placeholder,
  endAdornment,
  autoFocus,
  onChange,
  ...frame
}: InputFieldProps) {
  const id = useId();
  return (
    <FieldFrame {...frame} htmlFor={id} error={error !== undefined}>
      <OutlinedInput
        {...{ id, value, type, placeholder, endAdornment, autoFocus }}
        {...(minRows && { multiline: true, minRows, sx: { p: 0, '& textarea': { resize: 'vertical' } } })}
        slotProps={{ input: { maxLength, 'aria-describedby': `${id}error`, ...inputProps } }}
        onChange={({ target }) => onChange(target.value)}
      />
      {/* Always takes up a line, so that an error does not move the fields below. */}
      <FormHelperText id={`${id}error`} role="alert" sx={{ minHeight: 16 }}>
        {error && <FieldError text={error} />}
      </FormHelperText>
    </FieldFrame>
  );
}
