/** "вн. 12" behind a number leads to somebody in an office. */
const EXTENSION = /(?:вн|доб)\D*(\d+)\s*$/i;
/** It stands at the end. A field of thousands of letters is no number, and would take long to search. */
const MAX_EXTENSION = 100;

const findExtension = (text: string): readonly string[] => EXTENSION.exec(text.slice(-MAX_EXTENSION)) ?? [];

/** A number with its extension as files of contacts write them, in two. */
export function splitExtension(
  text: string,
): { readonly number: string; readonly extension: string } | undefined {
  const [whole, extension] = findExtension(text);
  return whole && extension ? { number: text.slice(0, -whole.length).trim(), extension } : undefined;
}

/**
 * The digits of a telephone number, however it is written, its country's first: inside Russia people write 8 for +7, or
 * leave it out.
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

/** Whether a number holds what is searched for; nothing when that is no part of a number. */
export function phoneFinder(text: string): ((number: string) => boolean) | undefined {
  if (!TYPED_NUMBER.test(text)) return undefined;
  const wanted = phoneDigits(text);
  const typed = text.replace(/\D/g, '');
  return (number) => {
    const digits = phoneDigits(number);
    // The mask of an empty field has a 7 of its own.
    if (digits.length < 3) return false;
    if (text.trim().startsWith('+')) return digits.startsWith(wanted);
    // The first digits of a number, as far as it is typed.
    const begins = typed.startsWith('8') && digits.startsWith(typed.replace('8', '7'));
    return begins || digits.includes(typed) || digits.includes(wanted);
  };
}
