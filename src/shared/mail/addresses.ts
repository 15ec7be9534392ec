import { withFewMarks } from '../text/foldText';

/** Characters allowed in an address, before and after "@". */
const ADDRESS = /^[A-Za-z0-9.!#$%&'*+/=?^_{|}~`’-]+$/;

function isPlainAddress(text: string): boolean {
  const at = text.indexOf('@');
  const domain = text.slice(at + 1);
  if (at < 1 || domain.includes('@')) return false;
  // The domain must contain a dot that is neither its first nor its last character.
  const dot = domain.indexOf('.', 1);
  return ADDRESS.test(text.slice(0, at)) && ADDRESS.test(domain) && dot > 0 && dot < domain.length - 1;
}

/** Accepts "anna@office.ru", "<anna@office.ru>" and "Анна <anna@office.ru>". */
export function checkEmail(text?: string): boolean {
  if (!text) return false;
  if (!text.endsWith('>')) return isPlainAddress(text);
  const open = text.lastIndexOf('<');
  if (open < 0 || (open > 0 && !/\s/.test(text[open - 1]!))) return false;
  return isPlainAddress(text.slice(open + 1, -1));
}

/**
 * Returns the address in the last pair of angle brackets, since the name may contain brackets too. Without brackets, returns the
 * whole text.
 */
export function getEmail(recipient?: string): string {
  if (!recipient) return '';
  const open = recipient.lastIndexOf('<');
  if (open < 0) return recipient;
  const close = recipient.indexOf('>', open);
  return recipient.slice(open + 1, close < 0 ? undefined : close);
}

/**
 * Parses a recipient or sender: '"Анна Белова" <anna@office.ru>' has the name "Анна Белова". Without a name, the address is used.
 *
 * `shown` is the text to display. If the name contains another address, `shown` begins with the real one, so that a false address
 * cannot hide it. `withAddress` always begins with the real address.
 */
export function parseRecipient(entry: string): {
  readonly name: string;
  readonly email: string;
  readonly shown: string;
  readonly withAddress: string;
} {
  const email = getEmail(entry);
  const [open, close] = [entry.indexOf('<'), entry.lastIndexOf('>')];
  const unquoted = (text: string): string => text.replaceAll('"', '').trim();
  const written = open < 0 ? entry : entry.slice(0, open) + (close > open ? entry.slice(close + 1) : '');
  const name = unquoted(written) || email;
  // NFKC replaces characters that only look like "@" by "@", so that a false address written with them is found, too.
  const plain = (text: string): string => withFewMarks(text).normalize('NFKC').toLowerCase();
  const words = plain(entry).split(/[\s<>"'(),;]+/);
  const isMasked = words.some((word) => word.includes('@') && word !== plain(email));
  const address = exposeLookalikeDomains(email);
  const withAddress = name === email ? address : `${address} (${name})`;
  return { name, email, shown: isMasked || name === email ? withAddress : name, withAddress };
}

/**
 * Encodes the domain of an address as servers need it: "анна@почта.рф" becomes "анна@xn--80a1acny.xn--p1ai". Returns other texts
 * unchanged.
 */
export function toAsciiDomain(address: string): string {
  const domain = address.slice(address.lastIndexOf('@') + 1);
  if (!/[^ -~]/.test(domain) || !/^[\p{L}\p{M}\p{N}.-]+$/u.test(domain)) return address;
  const url = `http://${domain}`;
  return URL.canParse(url) ? address.slice(0, -domain.length) + new URL(url).hostname : address;
}

const ALPHABETS = [/\p{Script=Latin}/u, /\p{Script=Cyrillic}/u, /\p{Script=Greek}/u];

const mixesAlphabets = (part: string): boolean =>
  ALPHABETS.filter((alphabet) => alphabet.test(part)).length > 1;

/**
 * Encodes domains that mix alphabets, so that they cannot pass for other domains: "officе.ru" with a Russian "е" is shown as
 * "xn--offic-3we.ru".
 */
export const exposeLookalikeDomains = (text: string): string =>
  text.replace(/@[^\s<>()"',;@]+/g, (domain) =>
    domain.split('.').some(mixesAlphabets) ? toAsciiDomain(domain) : domain,
  );

/** Whether the entry contains an address to which a letter can be sent. */
export const hasValidAddress = (entry: string): boolean => checkEmail(toAsciiDomain(getEmail(entry)));

/**
 * A quoted name. Some long names were cut off before the closing quote, as in '"Альфа <a@b.ru>', and must not extend into the
 * next entry. So "<" and ">" are allowed only in names at the beginning of an entry that are followed by an address.
 */
const QUOTED = String.raw`"[^"<>]*"|"(?<=(?:^|[,;\n])\s*")[^"]*"(?=\s*<)`;

/** An entry with an address in angle brackets, or any text between two separators. */
const PIECE = new RegExp(String.raw`(?:${QUOTED}|[^",;<>\n])*<([^<>]*)>|(?:${QUOTED}|[^",;<>\n])+`, 'g');

/** Removes "mailto:" from copied links, and the full stop after an address at the end of a sentence. */
const bare = (address: string): string => address.replace(/^mailto:/i, '').replace(/(?<!\.)\.+$/, '');

/**
 * Returns the recipients in a text that was typed or pasted: '"Белова, Анна" <anna@office.ru>; boris@office.ru' contains two.
 * Text that is no address is returned too, so that the user can correct it.
 */
export function recipientsIn(text: string): { readonly entry: string; readonly email: string }[] {
  const pieces = Array.from(text.matchAll(PIECE), ([piece, bracketed]) => ({
    isNamed: bracketed !== undefined,
    entry: piece.trim(),
    email: (bracketed ?? piece).trim(),
  })).filter(({ email }) => email);
  return pieces.flatMap(({ isNamed, entry, email }, place) => {
    const words = email.split(/[\s,;]+/).filter((word) => word.includes('@'));
    // One address with its name. If a contact has several addresses in one field, the next line splits them.
    if (isNamed && words.length < 2) return { entry, email };
    if (words.length > 0) return words.map(bare).map((word) => ({ entry: word, email: word }));
    // Skip the first half of an unquoted name with a comma: "Белова, Анна <anna@office.ru>".
    return pieces[place + 1]?.isNamed ? [] : { entry, email };
  });
}

export const addressesIn = (text: string): string[] => recipientsIn(text).map(({ email }) => email);

/**
 * Returns a recipient in the form that letters use. Quotes are removed from the name, so that it cannot contain another
 * recipient.
 */
export function personWithAddress(name: string, address: string): string {
  const plain = name.replace(/["\\\p{Cc}]+/gu, ' ').trim();
  return plain ? `"${plain}" <${address}>` : address;
}

const ENTRY = new RegExp(`(?:${QUOTED}|[^,])+`, 'g');

/** Splits a list of addresses at its commas, but not within quoted names. */
export const splitAddresses = (list: string): string[] =>
  (list.match(ENTRY) ?? []).map((entry) => entry.trim()).filter(Boolean);

/**
 * Returns the authors of a letter, usually one. If an entry has no "@", it is part of an unquoted name with a comma, and all of
 * `from` is one author.
 */
export function authorsOf(from: string | null): readonly string[] {
  const entries = splitAddresses(from ?? '');
  return entries.length > 0 && entries.every((entry) => entry.includes('@')) ? entries : [from ?? ''];
}

/**
 * Beginning of a web address with or without its scheme, such as "https://office.ru" or "почта.рф". Matching takes linear time,
 * even for long texts.
 */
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

/** Returns the postal address of a contact in one line: "123456, обл. Тверская, г. Тверь, ул. Мира, 1". */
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

/** Removes "file://", and on Windows also the slash before the drive. */
export function removeFileProtocolFromUri(uri: string, isWindows = false): string {
  return uri.startsWith('file://') ? uri.slice(isWindows ? 8 : 7) : uri;
}

export const getAbsolutePath = (reference: string): string => new URL(reference, document.baseURI).href;
