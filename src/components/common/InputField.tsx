import FormHelperText from '@mui/material/FormHelperText';
import OutlinedInput, { type OutlinedInputProps } from '@mui/material/OutlinedInput';
import { useId } from 'react';
import { FieldError } from './FieldError';
import { FieldFrame, type FieldFrameProps } from './FieldFrame';

interface InputFieldProps
  extends FieldFrameProps, Pick<OutlinedInputProps, 'type' | 'placeholder' | 'endAdornment' | 'autoFocus'> {
  readonly value: string;
  /** What is wrong with the text. */
  readonly error?: string;
  /** Typing stops there. */
  readonly maxLength?: number;
  /** With every letter. */
  readonly onChange: (text: string) => void;
}

/** A text under its caption. */
export function InputField({
  value,
  error,
  maxLength,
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
        slotProps={{ input: { maxLength, 'aria-describedby': `${id}error` } }}
        onChange={({ target }) => onChange(target.value)}
      />
      {/* There is always room for it: nothing below moves. */}
      <FormHelperText id={`${id}error`} role="alert" sx={{ minHeight: 16 }}>
        {error && <FieldError text={error} />}
      </FormHelperText>
    </FieldFrame>
  );
}
