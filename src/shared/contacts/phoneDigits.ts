/** An extension after a telephone number: "вн. 12" or "доб. 12". */
const EXTENSION = /(?:вн|доб)\D*(\d+)\s*$/i;
/** Only so many characters at the end are searched, because the regular expression is slow for long texts. */
const MAX_EXTENSION = 100;

const findExtension = (text: string): readonly string[] => EXTENSION.exec(text.slice(-MAX_EXTENSION)) ?? [];

/**
 * Splits a telephone number and its extension, which contact files store in one field. Returns undefined if there is no
 * extension.
 */
export function splitExtension(
  text: string,
): { readonly number: string; readonly extension: string } | undefined {
  const [whole, extension] = findExtension(text);
  return whole && extension ? { number: text.slice(0, -whole.length).trim(), extension } : undefined;
}

/**
 * Returns the digits of a telephone number in any notation, followed by those of its extension. Russian numbers begin with the
 * country code 7, although people write 8 instead of +7, or omit it.
 */
export function phoneDigits(text: string): string {
  const [whole = '', extension = ''] = findExtension(text);
  const number = whole ? text.slice(0, -whole.length) : text;
  const digits = number.replace(/\D/g, '');
  if (number.includes('+')) return digits + extension;
  if (digits.length === 10) return `7${digits}${extension}`;
  return (digits.length === 11 ? digits.replace(/^8/, '7') : digits) + extension;
}

const TYPED_NUMBER = /^(?=[\s+().–-]*\d)(?:\s*\+)?[\d\s().–-]*(?:(?:вн|доб)[.\s]*\d+\s*)?$/i;

/**
 * Returns a function that finds `text` in telephone numbers of any notation. Undefined if `text` cannot be part of a number, such
 * as a name.
 */
export function phoneFinder(text: string): ((number: string) => boolean) | undefined {
  if (!TYPED_NUMBER.test(text)) return undefined;
  const wanted = phoneDigits(text);
  const typed = text.replace(/\D/g, '');
  return (number) => {
    const digits = phoneDigits(number);
    // An empty field is stored as its input mask, "+7 (___) ___-__-__". The 7 in it must not match.
    if (digits.length < 3) return false;
    if (text.trim().startsWith('+')) return digits.startsWith(wanted);
    // The beginning of a number, typed with 8 instead of +7.
    const begins = typed.startsWith('8') && digits.startsWith(typed.replace('8', '7'));
    return begins || digits.includes(typed) || digits.includes(wanted);
  };
}
