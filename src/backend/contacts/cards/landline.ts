import { propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { splitExtension } from '../../../shared/contacts/phoneDigits';
import type { LocalContact } from '../../../types/contacts';
import { phoneNumber } from './convertVcardToLocalContacts';

/** Parameter that marks the landline among the phone numbers of an exported card. */
export const LANDLINE = { 'X-LANDLINE': ['1'] };

/** Returns landline and extension as one text. Either may be missing: colleagues may only have an extension. */
export const landlineOf = ({ cityNumber, extension }: LocalContact): string =>
  [cityNumber === EMPTY_PHONE ? '' : cityNumber, extension && `вн. ${extension}`].filter(Boolean).join(' ');

/**
 * Moves the landline of an imported contact from `mobileNumber` to its own fields. The landline is the marked number, or else the
 * first one with an extension.
 */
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
