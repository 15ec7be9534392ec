import { type ClipboardEvent, type ComponentProps, useLayoutEffect, useRef } from 'react';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { InputField } from '../../common/fields/InputField';
import { theme } from '../../theme/theme';
import { endOfDigits, formatPhone, typeInMask } from './maskPhone';

/** Formats a number as "+7 (912) 345-67-89" while the user types. A stored number in another format keeps it. */
export function PhoneMaskInput({ value, onChange, ...props }: ComponentProps<typeof InputField>) {
  const input = useRef<HTMLInputElement>(null);
  const caret = useRef<number>(undefined);

  useLayoutEffect(() => {
    if (caret.current !== undefined) input.current!.setSelectionRange(caret.current, caret.current);
    caret.current = undefined;
  });

  function type(text: string): void {
    const typed = typeInMask({ text, caret: input.current!.selectionStart ?? text.length }, value);
    caret.current = typed.caret;
    onChange(typed.text);
    // If the value is unchanged, React does not update the input, which still contains the rejected character.
    if (typed.text === value) input.current!.value = value;
  }

  function paste(event: ClipboardEvent<HTMLInputElement>): void {
    const { selectionStart, selectionEnd } = event.currentTarget;
    const isWhole = value === EMPTY_PHONE || (selectionStart === 0 && selectionEnd === value.length);
    if (!isWhole) return;
    event.preventDefault();
    onChange(formatPhone(event.clipboardData.getData('text')) || EMPTY_PHONE);
  }

  /** A click behind the last digit moves the caret to where the next digit will be typed. */
  function keepInDigits(): void {
    const { selectionStart, selectionEnd } = input.current!;
    const end = endOfDigits(value);
    if (selectionStart === selectionEnd && selectionStart! > end) input.current!.setSelectionRange(end, end);
  }

  return (
    <InputField
      {...props}
      type="tel"
      value={value}
      onChange={type}
      inputProps={{
        ref: input,
        onPaste: paste,
        onSelect: keepInDigits,
        style: value === EMPTY_PHONE ? { color: theme.look.status.info.iconColor } : undefined,
      }}
    />
  );
}
