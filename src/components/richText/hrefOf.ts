import { checkEmail, isUrlValid, toAsciiDomain } from '../../shared/mail/addresses';

const isMailAddress = (text: string): boolean => !/[/<\s]/.test(text) && checkEmail(toAsciiDomain(text));

/**
 * Returns the `href` for an address that the user has entered, or undefined if it is invalid. The unchanged address of an
 * existing link (`before`) is always valid.
 */
export function hrefOf(entered: string, before?: string): string | undefined {
  if (entered === before) return before;
  const [, recipients] = /^mailto:([^?]*)/i.exec(entered) ?? [];
  if (recipients) return recipients.split(',').every(isMailAddress) ? entered : undefined;
  if (isMailAddress(entered)) return `mailto:${entered}`;
  if (!isUrlValid(entered)) return undefined;
  // Without a scheme, the link would be relative to the letter.
  return /^\w+:\/\//.test(entered) ? entered : `http://${entered}`;
}
