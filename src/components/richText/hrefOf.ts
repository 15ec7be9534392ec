import { checkEmail, isUrlValid, withLatinDomain } from '../../shared/mail/addresses';

const isMailAddress = (text: string): boolean => !/[/<\s]/.test(text) && checkEmail(withLatinDomain(text));

/** Where a link leads whose address was entered; nothing when that is none. What stands there `before` may be anything. */
export function hrefOf(entered: string, before?: string): string | undefined {
  if (entered === before) return before;
  const [, recipients] = /^mailto:([^?]*)/i.exec(entered) ?? [];
  if (recipients) return recipients.split(',').every(isMailAddress) ? entered : undefined;
  if (isMailAddress(entered)) return `mailto:${entered}`;
  if (!isUrlValid(entered)) return undefined;
  // Without a scheme it would lead into the letter itself.
  return /^\w+:\/\//.test(entered) ? entered : `http://${entered}`;
}
