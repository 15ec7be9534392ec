import { EMPTY_PHONE } from '../../../constants/addressBooks';

/**
 * A complete phone number: "+7" and ten digits, or 5 to 15 digits without "+7". Numbers from a phone or server may have other
 * separators than the mask, and office numbers may end with an extension such as "вн. 12".
 */
const WHOLE = /^(?:\+7(?:[\s().-]*\d){10}|(?!\+7)\+?\(?\d(?:[\s().-]*\d){4,14})(?: (?:вн|доб)\. ?\d+)?$/;
const MASKED = /^\+7 \([\d_]{3}\) [\d_]{3}-[\d_]{2}-[\d_]{2}$/;
const LENGTH = 10;

export const isWholePhone = (text: string): boolean => WHOLE.test(text);

const digitsOf = (text: string): string => text.replace(/\D/g, '');

function fill(digits: string): string {
  let next = 0;
  return EMPTY_PHONE.replace(/_/g, () => digits[next++] ?? '_');
}

/** Returns the caret position for typing after `count` digits, not including the leading 7. */
function placeBehind(count: number): number {
  let place = EMPTY_PHONE.indexOf('_') - 1;
  for (let left = count; left >= 0; left--) place = EMPTY_PHONE.indexOf('_', place + 1);
  return place === -1 ? EMPTY_PHONE.length : place;
}

/** Returns the caret position after the last typed digit. */
export const endOfDigits = (text: string): number =>
  MASKED.test(text) ? placeBehind(digitsOf(text).length - 1) : text.length;

/** Formats a pasted number. Numbers of other countries stay as they are. */
export function formatPhone(text: string): string {
  const digits = digitsOf(text);
  if (digits.length === LENGTH && !text.trim().startsWith('+')) return fill(digits);
  return digits.length === LENGTH + 1 && /^[78]/.test(digits) ? fill(digits.slice(1)) : text.trim();
}

interface Typed {
  readonly text: string;
  readonly caret: number;
}

/** Returns text and caret of the field after the user has typed or deleted something. `before` is the previous text. */
export function typeInMask({ text, caret }: Typed, before: string): Typed {
  if (text === '') return { text: EMPTY_PHONE, caret: placeBehind(0) };
  if (!MASKED.test(before)) return { text, caret };
  // The 7 at the start of the mask does not count as a typed digit. It is missing if the user has typed over the whole number.
  const own = text.startsWith('+7') ? 1 : 0;
  let digits = digitsOf(text).slice(own);
  let count = Math.max(0, digitsOf(text.slice(0, caret)).length - own);
  const isDeletion = text.length < before.length && own === 1;
  if (isDeletion && digits === digitsOf(before).slice(1) && count > 0) {
    // Only a bracket or dash was deleted, so delete the digit before it.
    digits = digits.slice(0, count - 1) + digits.slice(count);
    count--;
  }
  return { text: fill(digits.slice(0, LENGTH)), caret: placeBehind(Math.min(count, LENGTH)) };
}
