import type { MailMessage } from '../../types/mailMessage';
import { getEmail, splitAddresses } from './addresses';

/** The properties of a new letter that a "mailto:" link contains. */
export type LinkedLetter = Required<Pick<MailMessage, 'To' | 'Cc' | 'Subject'>>;

/** Removes the names, because a link could combine a false address with the name of a contact. */
const addresses = (text: string): string[] => splitAddresses(text).map(getEmail);

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Parses a "mailto:" link (RFC 6068). Ignores Bcc recipients, because the user would not notice them. */
export function readMailto(link: string): LinkedLetter {
  const [to = '', fields = ''] = link
    .trim()
    .slice('mailto:'.length)
    .split(/\?(.*)/s);
  const field = (name: string): string[] =>
    fields
      .split('&')
      .map((pair) => pair.split(/=(.*)/s))
      .filter(([key]) => key?.toLowerCase() === name)
      .map(([, value = '']) => decoded(value));
  return {
    To: [...addresses(decoded(to)), ...field('to').flatMap(addresses)],
    Cc: field('cc').flatMap(addresses),
    Subject: field('subject')[0] ?? '',
  };
}
