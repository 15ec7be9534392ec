/*
 * Flattens a contact, together with its server card's details, into the single record that
 * `storeCards` saves, with the lists of addresses and numbers turned into JSON text.
 */
import { storedBirthday } from '../../../shared/contacts/birthday';
import type { CardDavCardInfo, CardDavContact, LocalContact } from '../../../types/contacts';

/** Combines a server's card and its contact into the record that is stored. */
export function LdapContactToAddCardDavContactInfo(
  info: CardDavCardInfo,
  contact: LocalContact,
): CardDavContact {
  const { birthday, emailArr, mobileNumber } = contact;
  // Only a missing field becomes null. An empty string stays one, such as the department that
  // `withUnit` clears.
  const text = (key: keyof LocalContact): string | null => (contact[key] as string | undefined) ?? null;
  // `info` comes first, so the contact's fields win over equal names. Without e-mails `emailArr`
  // is '', but a missing `mobileNumber` becomes the JSON text '""'.
  return {
    ...info,
    UID: text('UID'),
    name: text('name'),
    surname: text('surname'),
    middleName: text('middleName'),
    email: text('email'),
    emailArr: emailArr?.length ? JSON.stringify(emailArr) : '',
    mobileNumber: JSON.stringify(mobileNumber ?? ''),
    cityNumber: text('cityNumber'),
    extension: text('extension'),
    number: text('number'),
    organization: text('organization'),
    organizationUnit: text('organizationUnit'),
    title: text('title'),
    x509: text('x509'),
    region: text('region'),
    city: text('city'),
    address: text('address'),
    postIndex: text('postIndex'),
    birthday: storedBirthday(birthday),
    note: text('note'),
    certificates: contact.certificates ?? [],
  };
}
