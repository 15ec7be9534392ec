import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  componentsOf,
  propertiesOf,
  property,
  textOf,
  type VCard,
  type VCardProperty,
} from '../../../platform/vcard/VCard';
import { readVCards } from '../../../platform/vcard/readVCards';
import { writeVCard } from '../../../platform/vcard/writeVCard';
import { AddressBookType } from '../../constants/addressBooks';
import { contactRowId, contactType } from '../../shared/contacts/contactIds';
import { toLocalContact } from '../../shared/contacts/localContacts';
import { phoneDigits } from '../../shared/contacts/phoneDigits';
import { uuidv4 } from '../../shared/uuidv4';
import type { LocalContact } from '../../types/contacts';
import type { VCardExport } from '../../types/messages';
import { certificatesIn } from '../crypto/convertCertificate';
import { base64Of as textOfCertificate } from '../crypto/pkiItems';
import { replaceFile } from '../files';
import { dataBase } from '../singletons';
import { groupCard } from './cards/groupCards';
import { LANDLINE, landlineOf } from './cards/landline';
import { cardOf } from './cards/localContactsTovCard';
import { getContactPhoto } from './getContactPhoto';

/** Writes contacts and groups to a vCard file. Returns the number of cards. */
export async function exportContacts({
  path,
  bookId,
  ids = [],
  contacts = [],
  isOwn,
}: VCardExport): Promise<number> {
  const cards = [
    ...(bookId === undefined ? [] : addressBookTovCard(bookId)),
    ...ids.map((id) => () => cardOfContact(id)),
    ...contacts.map((contact) => () => fileCardOf(contact)),
  ];
  await replaceFile(path, writeVCards(cards), isOwn ? 0o600 : 0o666);
  return cards.length;
}

/** Builds a card only when it is written, because building thousands at once would block the worker. */
type LazyCard = () => VCard | Promise<VCard>;

const AT_ONCE = 100;

/** Yields the content of a vCard file in chunks. */
async function* writeVCards(cards: readonly LazyCard[]): AsyncGenerator<string> {
  for (let start = 0; start < cards.length; start += AT_ONCE, await nextTurn()) {
    const texts: string[] = [];
    for (const card of cards.slice(start, start + AT_ONCE)) texts.push(writeVCard(await card()));
    yield (start > 0 ? '\r\n' : '') + texts.join('\r\n');
  }
}

/**
 * Returns the card of a contact for a file. vCard has no field for a landline and its extension: the number is marked with
 * `X-LANDLINE`, and the extension is part of its text.
 */
const fileCardOf = (contact: LocalContact): VCard => withLandline(cardOf(contact), contact);

function withLandline(card: VCard, contact: LocalContact = {}): VCard {
  const text = landlineOf(contact);
  // A contact may have an extension without a number. In this case, the extension is added as a phone number.
  const number = landlineOf({ cityNumber: contact.cityNumber });
  if (!number) return text ? [...card, property('TEL', text, LANDLINE)] : card;
  const isLandline = (one: VCardProperty): boolean =>
    one.name === 'TEL' && phoneDigits(textOf(one)) === phoneDigits(number);
  return card.map((one) =>
    isLandline(one) ? property('TEL', text, { ...one.parameters, ...LANDLINE }) : one,
  );
}

/**
 * Returns the card of a stored contact. For a CardDAV contact this is the card from its server, which has more fields than the
 * contact.
 */
export async function cardOfContact(id: number | string): Promise<VCard> {
  const row = contactRowId(id);
  switch (contactType(id)) {
    case AddressBookType.local:
      return fileCardOf(dataBase.getLocalContact(row));
    case AddressBookType.LDAP:
      return cardOfPerson(dataBase.getLdapContact(row));
    case AddressBookType.cardDav:
      return withLandline(
        readVCards(dataBase.getCardDavContact(row).vCard ?? '')[0]!,
        dataBase.getCardDavContactAsLdapContact(row),
      );
  }
}

/**
 * Returns the card of an LDAP contact. Directories may store certificates inside signed messages; these are extracted, and data
 * that contains no certificate is left out.
 */
async function cardOfPerson(person: LocalContact): Promise<VCard> {
  const found = await Promise.allSettled(
    (person.certificates ?? []).map(({ x509 }) => certificatesIn(x509!)),
  );
  const texts = found.flatMap((one) => (one.status === 'fulfilled' ? one.value.map(textOfCertificate) : []));
  return cardOf({ ...person, certificates: [...new Set(texts)].map((x509) => ({ x509 })) });
}

/** Returns the file name for a single card, without extension: "АннаИвановнаПетрова", or "anna" from the e-mail address. */
export function fileNameOf(card: VCard): string {
  const [[surname = '', name = '', middleName = ''] = []] = propertiesOf(card, 'N').map(componentsOf);
  const [fullName] = propertiesOf(card, 'FN').map(textOf);
  const [email] = propertiesOf(card, 'EMAIL').map(textOf);
  return name + middleName + surname || fullName || email?.replace(/@.*/s, '') || 'abook';
}

/**
 * Returns the cards of an address book: first the contacts that are in no group, then each group with its contacts and subgroups.
 */
function addressBookTovCard(id: number): LazyCard[] {
  dataBase.getLocalAddressBookById(id);
  const usedUids = new Set<string>();
  return [...lazyCards(contactsIn(id, usedUids)), ...buildTree(id, usedUids)];
}

const lazyCards = (contacts: readonly LocalContact[]): LazyCard[] =>
  contacts.map((contact) => () => fileCardOf({ ...contact, photo: getContactPhoto(contact.id!) }));

const buildTree = (parentId: number, usedUids: Set<string>): LazyCard[] =>
  dataBase.getChildGroups(parentId).flatMap(({ id, name, UID }) => {
    const contacts = contactsIn(id, usedUids);
    const members = [...contacts, ...dataBase.getChildGroups(id)].map((member) => member.UID!);
    return [...lazyCards(contacts), () => groupCard(UID, name, members), ...buildTree(id, usedUids)];
  });

/**
 * Returns the contacts of a group. Groups in the file refer to their members by UID, so the UIDs must differ. If several contacts
 * have the same one, as after an import from another program, all but the first get a new UID.
 */
const contactsIn = (parentId: number, usedUids: Set<string>): LocalContact[] =>
  [...dataBase.getChildContacts(parentId), ...(parentId === 0 ? dataBase.getStrayContacts() : [])]
    .map(toLocalContact)
    .filter(({ isInTheBasket }) => !isInTheBasket)
    .map((contact) => {
      const UID = contact.UID && !usedUids.has(contact.UID) ? contact.UID : uuidv4();
      usedUids.add(UID);
      return { ...contact, UID };
    });
