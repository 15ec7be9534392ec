import { EMPTY_PHONE } from '../../../constants/addressBooks';

/**
 * A number of this country with all its digits, or another one. Those that came from a phone or a server are corrected in the form
 * that they have. A further number of an office stands among the others, with its extension.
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

/** Behind this many digits of the mask, the 7 at its beginning not counted. */
function placeBehind(count: number): number {
  let place = EMPTY_PHONE.indexOf('_') - 1;
  for (let left = count; left >= 0; left--) place = EMPTY_PHONE.indexOf('_', place + 1);
  return place === -1 ? EMPTY_PHONE.length : place;
}

/** Where typing goes on: behind the last digit that is there. */
export const endOfDigits = (text: string): number =>
  MASKED.test(text) ? placeBehind(digitsOf(text).length - 1) : text.length;

/** A number that is put in as a whole. One of another country stays as it is written. */
export function readPhone(text: string): string {
  const digits = digitsOf(text);
  if (digits.length === LENGTH && !text.trim().startsWith('+')) return fill(digits);
  return digits.length === LENGTH + 1 && /^[78]/.test(digits) ? fill(digits.slice(1)) : text.trim();
}

interface Typed {
  readonly text: string;
  readonly caret: number;
}

/** What the field holds, and where the caret stands, after something was typed or deleted in it. */
export function typeInMask({ text, caret }: Typed, before: string): Typed {
  if (text === '') return { text: EMPTY_PHONE, caret: placeBehind(0) };
  if (!MASKED.test(before)) return { text, caret };
  // Typed over a whole number, the mask's own 7 is gone.
  const own = text.startsWith('+7') ? 1 : 0;
  let digits = digitsOf(text).slice(own);
  let count = Math.max(0, digitsOf(text.slice(0, caret)).length - own);
  const isDeletion = text.length < before.length && own === 1;
  if (isDeletion && digits === digitsOf(before).slice(1) && count > 0) {
    // A bracket or dash was deleted: the digit before it is meant.
    digits = digits.slice(0, count - 1) + digits.slice(count);
    count--;
  }
  return { text: fill(digits.slice(0, LENGTH)), caret: placeBehind(Math.min(count, LENGTH)) };
}
