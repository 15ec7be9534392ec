/** Letters, digits and signs of an address; the plain apostrophe is not among them. */
const ADDRESS = /^[A-Za-z0-9.!#$%&*+/=?^_{|}~`’-]+$/;

function isPlainAddress(text: string): boolean {
  const at = text.indexOf('@');
  const domain = text.slice(at + 1);
  if (at < 1 || domain.includes('@')) return false;
  // Some dot must have a sign on either side.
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

/** A recipient as letters name him. Nothing in a name can pass for a further address. */
export function personWithAddress(name: string, address: string): string {
  const plain = name.replace(/["\\\p{Cc}]+/gu, ' ').trim();
  return plain ? `"${plain}" <${address}>` : address;
}

/** The entries of a list of addresses; a comma within a quoted name ends none. */
export const splitAddresses = (list: string): string[] =>
  (list.match(/(?:"[^"]*"|[^",])+/g) ?? []).map((entry) => entry.trim()).filter(Boolean);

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
