import FormHelperText from '@mui/material/FormHelperText';
import OutlinedInput, { type OutlinedInputProps } from '@mui/material/OutlinedInput';
import { type ComponentProps, useId } from 'react';
import { FieldError } from './FieldError';
import { FieldFrame, type FieldFrameProps } from './FieldFrame';

interface InputFieldProps
  extends FieldFrameProps, Pick<OutlinedInputProps, 'type' | 'placeholder' | 'endAdornment' | 'autoFocus'> {
  readonly value: string;
  /** What is wrong with the text. */
  readonly error?: string;
  /** Typing stops there. */
  readonly maxLength?: number;
  /** For a text of several lines, which the user can give more room. */
  readonly minRows?: number;
  /** For fields that watch the caret or what is pasted. */
  readonly inputProps?: ComponentProps<'input'>;
  /** With every letter. */
  readonly onChange: (text: string) => void;
}

/** A text under its caption. */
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
      {/* There is always room for it: nothing below moves. */}
      <FormHelperText id={`${id}error`} role="alert" sx={{ minHeight: 16 }}>
        {error && <FieldError text={error} />}
      </FormHelperText>
    </FieldFrame>
  );
}
