import type { AddressObject, EmailAddress } from 'mailparser';

export interface Address {
  readonly name: string;
  readonly address: string;
}

/** Takes a bare address, or a name and the address in angle brackets. */
export function parseAddress(text: string): Address {
  const [, name = '', address = text] = /^([^]*)<([^<>]*)>\s*$/.exec(text) ?? [];
  return { name: name.trim().replace(/^"(.*)"$/, '$1'), address: address.trim() };
}

const membersOf = ({ group, name, address = '' }: EmailAddress): Address[] =>
  group ? group.flatMap(membersOf) : [{ name, address }];

/**
 * The same as one text. Lists are stored joined with ", ", so no name may hold that: "Иванов, Иван" becomes "Иванов Иван". Nor may
 * an address: in `"x, anna@office.ru"@evil.org` another one would be found, and so it would between its angle brackets.
 */
export function addressText({ name, address }: Address): string {
  const plain = address
    .split(/[,<>]/)
    .map((part) => part.trim())
    .join(' ')
    .trim();
  return name ? `${name.replace(/,\s*/g, ' ')} <${plain}>` : plain;
}

/** The people of a field, each as `parseAddress` takes them. */
export const addressTexts = (field: AddressObject | AddressObject[] | undefined): string[] =>
  [field ?? []]
    .flat()
    .flatMap(({ value }) => value.flatMap(membersOf))
    .map(addressText);
