import { withFewMarks } from '../text/foldText';

/** Letters, digits and signs of an address. */
const ADDRESS = /^[A-Za-z0-9.!#$%&'*+/=?^_{|}~`’-]+$/;

function isPlainAddress(text: string): boolean {
  const at = text.indexOf('@');
  const domain = text.slice(at + 1);
  if (at < 1 || domain.includes('@')) return false;
  // The domain needs a dot with something on either side.
  const dot = domain.indexOf('.', 1);
  return ADDRESS.test(text.slice(0, at)) && ADDRESS.test(domain) && dot > 0 && dot < domain.length - 1;
}

/** An address, or a name, a blank and the address in angle brackets, or the bracketed address alone. */
export function checkEmail(text?: string): boolean {
  if (!text) return false;
  if (!text.endsWith('>')) return isPlainAddress(text);
  const open = text.lastIndexOf('<');
  if (open < 0 || (open > 0 && !/\s/.test(text[open - 1]!))) return false;
  return isPlainAddress(text.slice(open + 1, -1));
}

/** The address within the last pair of angle brackets; a name may itself hold brackets. */
export function getEmail(recipient?: string): string {
  if (!recipient) return '';
  const open = recipient.lastIndexOf('<');
  if (open < 0) return recipient;
  const close = recipient.indexOf('>', open);
  return recipient.slice(open + 1, close < 0 ? undefined : close);
}

/**
 * How a letter names somebody: "Анна Белова" of '"Анна Белова" <anna@office.ru>', and the address where there is no name. A name
 * that holds another address could pass for that: what is `shown` then begins with the real one, which no long name can push
 * out of view.
 */
export function personIn(entry: string): {
  readonly name: string;
  readonly email: string;
  readonly shown: string;
} {
  const email = getEmail(entry);
  const [open, close] = [entry.indexOf('<'), entry.lastIndexOf('>')];
  const unquoted = (text: string): string => text.replaceAll('"', '').trim();
  const written = open < 0 ? entry : entry.slice(0, open) + (close > open ? entry.slice(close + 1) : '');
  const name = unquoted(written) || email;
  // Other signs can look like the one of an address.
  const plain = (text: string): string => withFewMarks(text).normalize('NFKC').toLowerCase();
  const words = plain(entry).split(/[\s<>"'(),;]+/);
  const isMasked = words.some((word) => word.includes('@') && word !== plain(email));
  const address = withOpenDomains(email);
  if (name === email) return { name, email, shown: address };
  return { name, email, shown: isMasked ? `${address} (${name})` : name };
}

/** "анна@почта.рф" as servers know it: they take a domain in Latin letters alone. Anything else stays as it is. */
export function withLatinDomain(address: string): string {
  const domain = address.slice(address.lastIndexOf('@') + 1);
  if (!/[^ -~]/.test(domain) || !/^[\p{L}\p{M}\p{N}.-]+$/u.test(domain)) return address;
  const url = `http://${domain}`;
  return URL.canParse(url) ? address.slice(0, -domain.length) + new URL(url).hostname : address;
}

const ALPHABETS = [/\p{Script=Latin}/u, /\p{Script=Cyrillic}/u, /\p{Script=Greek}/u];

const mixesAlphabets = (part: string): boolean =>
  ALPHABETS.filter((alphabet) => alphabet.test(part)).length > 1;

/**
 * The addresses of a text as they are to be shown: a domain that passes for another one, as "officе.ru" with a Russian "е" does,
 * stands there as servers know it.
 */
export const withOpenDomains = (text: string): string =>
  text.replace(/@[^\s<>()"',;@]+/g, (domain) =>
    domain.split('.').some(mixesAlphabets) ? withLatinDomain(domain) : domain,
  );

/** Whether a letter can be sent there. */
export const isRecipient = (entry: string): boolean => checkEmail(withLatinDomain(getEmail(entry)));

/**
 * What stands in quotes. Names are cut where they are long: a quote that is never closed must not reach to that of the next person.
 * Only at the beginning of an entry, and right before an address, may there be others in between.
 */
const QUOTED = String.raw`"[^"<>]*"|"(?<=(?:^|[,;\n])\s*")[^"]*"(?=\s*<)`;

/** One person with an address in angle brackets, or whatever stands between two separators. */
const PIECE = new RegExp(String.raw`(?:${QUOTED}|[^",;<>\n])*<([^<>]*)>|(?:${QUOTED}|[^",;<>\n])+`, 'g');

/** Copied links begin with their scheme, and the last address of a sentence ends in its full stop. */
const bare = (address: string): string => address.replace(/^mailto:/i, '').replace(/(?<!\.)\.+$/, '');

/**
 * Whom a text names that was typed or pasted: '"Белова, Анна" <anna@office.ru>; boris@office.ru' holds two. What is no address
 * stays as it is, so that it can be put right.
 */
export function recipientsIn(text: string): { readonly entry: string; readonly email: string }[] {
  const pieces = Array.from(text.matchAll(PIECE), ([piece, bracketed]) => ({
    isNamed: bracketed !== undefined,
    entry: piece.trim(),
    email: (bracketed ?? piece).trim(),
  })).filter(({ email }) => email);
  return pieces.flatMap(({ isNamed, entry, email }, place) => {
    const words = email.split(/[\s,;]+/).filter((word) => word.includes('@'));
    // Some cards have several addresses in the place of one.
    if (isNamed && words.length < 2) return { entry, email };
    if (words.length > 0) return words.map(bare).map((word) => ({ entry: word, email: word }));
    // The first half of a name that holds a comma and no quotes.
    return pieces[place + 1]?.isNamed ? [] : { entry, email };
  });
}

export const addressesIn = (text: string): string[] => recipientsIn(text).map(({ email }) => email);

/** A recipient as letters name him. Nothing in a name can pass for a further address. */
export function personWithAddress(name: string, address: string): string {
  const plain = name.replace(/["\\\p{Cc}]+/gu, ' ').trim();
  return plain ? `"${plain}" <${address}>` : address;
}

const ENTRY = new RegExp(`(?:${QUOTED}|[^,])+`, 'g');

/** The entries of a list of addresses; a comma within a quoted name ends none. */
export const splitAddresses = (list: string): string[] =>
  (list.match(ENTRY) ?? []).map((entry) => entry.trim()).filter(Boolean);

/** Those who have written a letter together; mostly one, whose name may hold a comma that nobody has put in quotes. */
export function authorsOf(from: string | null): readonly string[] {
  const entries = splitAddresses(from ?? '');
  return entries.length > 0 && entries.every((entry) => entry.includes('@')) ? entries : [from ?? ''];
}

/** Labels in a row, each begun by a letter or digit, a dot, and two more signs; read in time linear to the length. */
const WEB_ADDRESS = new RegExp(
  `^(?:(?:ftp|https?)://)?(?:[L][L-]*(?:\\.[L][L-]*)*\\.?)?\\.[L-]{2}`.replaceAll('L', 'A-Za-zА-Яа-я0-9'),
);

/** True when the text begins like a web address, with or without its scheme; the rest is not examined. */
export const isUrlValid = (text?: string): boolean => WEB_ADDRESS.test(text ?? '');

export interface PostalAddress {
  readonly postIndex?: string;
  readonly region?: string;
  readonly city?: string;
  readonly address?: string;
}

/** The postal line of a contact: "123456, обл. Тверская, г. Тверь, ул. Мира, 1". */
export function getAddress({ postIndex, region, city, address }: PostalAddress): string {
  const line = [postIndex, region && `обл. ${region}`, city && `г. ${city}`, address]
    .filter(Boolean)
    .join(', ');
  return postIndex || (!region && !city) ? line : line[0]!.toUpperCase() + line.slice(1);
}

export function extractEmailsToDisplay(contacts?: readonly { readonly email?: string }[]): string {
  if (!contacts?.length) return 'Контакты не выбраны.';
  return contacts.map(({ email }) => email).join(', ');
}

/** Takes the file scheme off; on Windows the slash before the drive goes too. */
export function removeFileProtocolFromUri(uri: string, isWindows = false): string {
  return uri.startsWith('file://') ? uri.slice(isWindows ? 8 : 7) : uri;
}

export const getAbsolutePath = (reference: string): string => new URL(reference, document.baseURI).href;
