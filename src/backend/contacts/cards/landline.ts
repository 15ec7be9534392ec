import { propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { splitExtension } from '../../../shared/contacts/phoneDigits';
import type { LocalContact } from '../../../types/contacts';
import { phoneNumber } from './convertVcardToLocalContacts';

/** Marks the number of an office among the phones of a card in a file. */
export const LANDLINE = { 'X-LANDLINE': ['1'] };

/** In one line. Inside a firm people may be known by their extensions alone. */
export const landlineOf = ({ cityNumber, extension }: LocalContact): string =>
  [cityNumber === EMPTY_PHONE ? '' : cityNumber, extension && `вн. ${extension}`].filter(Boolean).join(' ');

/** The contact of a card from a file with its landline apart. A number with an extension leads to an office, too. */
export function takeLandline(contact: LocalContact, card: VCard): LocalContact {
  const phones = contact.mobileNumber ?? [];
  const marked = propertiesOf(card, 'TEL').find(({ parameters }) => 'X-LANDLINE' in parameters);
  const isLandline = ({ value }: { readonly value: string }): boolean =>
    marked ? value === phoneNumber(textOf(marked).trim()) : splitExtension(value) !== undefined;
  const place = phones.findIndex(isLandline);
  if (place < 0) return contact;
  const { value } = phones[place]!;
  const { number: cityNumber, extension } = splitExtension(value) ?? { number: value };
  return {
    ...contact,
    cityNumber,
    ...(extension && { extension }),
    mobileNumber: phones.toSpliced(place, 1),
  };
}
