import { property, structuredProperty, type VCard } from '../../../../platform/vcard/VCard';
import { writeVCard } from '../../../../platform/vcard/writeVCard';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { isoDay } from '../../../shared/contacts/birthday';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { base64Of } from '../../crypto/pkiItems';
import { certStore } from '../../singletons';
import { organizationProperty } from './organization';

/** Returns vCard 4.0 texts, in the order of the contacts. */
export const localContactsTovCard = (contacts: readonly LocalContact[]): string[] =>
  contacts.map((contact) => writeVCard(cardOf(contact)));

/** Fields that are written as part of another field's property, and fields that cards do not have. */
type Within =
  | ('name' | 'middleName' | 'city' | 'region' | 'postIndex' | 'organizationUnit' | 'cityNumber' | 'email')
  | ('id' | 'type' | 'adressBookId' | 'isInTheBasket' | 'extension' | 'number' | 'x509');

/** Fields that have their own vCard properties. */
export type FieldOfCard = Exclude<keyof LocalContact, Within>;

export function cardOf(contact: LocalContact): VCard {
  const { surname, name, middleName, address, city, region, postIndex } = contact;
  const place = [address, city, region, postIndex].map((part) => part ?? '');
  const properties: Record<FieldOfCard, VCard> = {
    surname: [
      structuredProperty('N', [surname ?? '', name ?? '', middleName ?? '', '', '']),
      ...filled('FN', [surname, name, middleName].filter(Boolean).join(' ')),
    ],
    UID: filled('UID', contact.UID),
    organization: organizationProperty(contact),
    title: filled('TITLE', contact.title),
    mobileNumber: phonesOf(contact).map((number) => property('TEL', number)),
    emailArr: (contact.emailArr ?? []).map(({ value }) => property('EMAIL', value)),
    address: place.some(Boolean) ? [structuredProperty('ADR', ['', '', ...place, ''])] : [],
    birthday: filled('BDAY', isoDay(contact.birthday)?.replaceAll('-', '')),
    note: filled('NOTE', contact.note),
    photo: filled('PHOTO', contact.photo),
    certificates: (contact.certificates ?? [])
      .filter(hasText)
      .map((item) => property('KEY', `data:application/pkix-cert;base64,${certificateText(item)}`)),
  };
  return Object.values(properties).flat();
}

const filled = (name: string, text: string | null | undefined): VCard =>
  text?.trim() ? [property(name, text.trim())] : [];

/**
 * Returns the mobile numbers, then the landline. If the field `cityNumber` exists but is empty, the last number is an empty text,
 * and the card gets an empty TEL property.
 */
function phonesOf({ mobileNumber, cityNumber }: LocalContact): string[] {
  const office = cityNumber === undefined ? [] : [cityNumber ?? ''];
  return [...(mobileNumber ?? []).map(({ value }) => value), ...office].filter(
    (number) => number !== EMPTY_PHONE,
  );
}

/**
 * Whether the certificate's text is available. Contacts of earlier versions may only have the hash of a certificate that is no
 * longer in the store. Such a certificate is left out, or else the export would fail.
 */
const hasText = ({ x509, hash }: PkiItem): boolean =>
  Boolean(x509 || (hash && certStore.find({ type: ['CERTIFICATE'], hash }).length > 0));

/** Returns the certificate in Base64, without PEM header lines and line breaks. */
const certificateText = (item: PkiItem): string =>
  item.x509 ? item.x509.replace(/-----[^-]*-----|\s/g, '') : base64Of(certStore.getCertificate(item));
