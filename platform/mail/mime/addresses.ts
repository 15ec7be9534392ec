import type { AddressObject, EmailAddress } from 'mailparser';

export interface Address {
  readonly name: string;
  readonly address: string;
}

/** Parses "anna@office.ru" or "Анна <anna@office.ru>". */
export function parseAddress(text: string): Address {
  const [, name = '', address = text] = /^([^]*)<([^<>]*)>\s*$/.exec(text) ?? [];
  return { name: name.trim().replace(/^"(.*)"$/, '$1'), address: address.trim() };
}

const membersOf = ({ group, name, address = '' }: EmailAddress): Address[] =>
  group ? group.flatMap(membersOf) : [{ name, address }];

/**
 * Formats an address so that lists can be joined with ", ": "Иванов, Иван" becomes "Иванов Иван". Addresses lose commas and angle
 * brackets, or else `"x, anna@office.ru"@evil.org` would pass for a letter from anna@office.ru.
 */
export function addressText({ name, address }: Address): string {
  const plain = address
    .split(/[,<>]/)
    .map((part) => part.trim())
    .join(' ')
    .trim();
  return name ? `${name.replace(/,\s*/g, ' ')} <${plain}>` : plain;
}

/** The addresses of a header field, formatted by `addressText`. Groups are replaced by their members. */
export const addressTexts = (field: AddressObject | AddressObject[] | undefined): string[] =>
  [field ?? []]
    .flat()
    .flatMap(({ value }) => value.flatMap(membersOf))
    .map(addressText);
