import type { MailMessage } from '../../types/mailMessage';
import { getEmail, splitAddresses } from './addresses';

/** What a "mailto:" link knows of the letter that somebody is to write. */
export type LinkedLetter = Required<Pick<MailMessage, 'To' | 'Cc' | 'Subject'>>;

/** Without names: a link could call a stranger's address by the name of a contact. */
const addresses = (text: string): string[] => splitAddresses(text).map(getEmail);

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** RFC 6068. Hidden recipients are left out: nobody would notice them. */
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
