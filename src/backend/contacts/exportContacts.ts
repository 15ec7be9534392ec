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
import { textOf as textOfCertificate } from '../crypto/pkiItems';
import { replaceFile } from '../files';
import { dataBase } from '../singletons';
import { groupCard } from './cards/groupCards';
import { LANDLINE, landlineOf } from './cards/landline';
import { cardOf } from './cards/localContactsTovCard';
import { getContactPhoto } from './getContactPhoto';

/** Writes a file of cards; gives how many there are. */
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

/** A card that is made when its turn has come: all at once, those of thousands would hold others up. */
type LateCard = () => VCard | Promise<VCard>;

const AT_ONCE = 100;

/** The content of a file of cards, piece by piece. */
async function* writeVCards(cards: readonly LateCard[]): AsyncGenerator<string> {
  for (let start = 0; start < cards.length; start += AT_ONCE, await nextTurn()) {
    const texts: string[] = [];
    for (const card of cards.slice(start, start + AT_ONCE)) texts.push(writeVCard(await card()));
    yield (start > 0 ? '\r\n' : '') + texts.join('\r\n');
  }
}

/**
 * Cards tell all phones alike: that of the office has a mark of our own. They have no place for its extension, either. In a file,
 * which people read too, it stands behind its number.
 */
const fileCardOf = (contact: LocalContact): VCard => withLandline(cardOf(contact), contact);

function withLandline(card: VCard, contact: LocalContact = {}): VCard {
  const text = landlineOf(contact);
  // There may be an extension alone.
  const number = landlineOf({ cityNumber: contact.cityNumber });
  if (!number) return text ? [...card, property('TEL', text, LANDLINE)] : card;
  const isLandline = (one: VCardProperty): boolean =>
    one.name === 'TEL' && phoneDigits(textOf(one)) === phoneDigits(number);
  return card.map((one) =>
    isLandline(one) ? property('TEL', text, { ...one.parameters, ...LANDLINE }) : one,
  );
}

/** The card of a stored contact of any source. In a CardDAV account it has one, which holds more than it shows. */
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

/** Directories publish certificates also within signed messages, and other things beside them. */
async function cardOfPerson(person: LocalContact): Promise<VCard> {
  const found = await Promise.allSettled(
    (person.certificates ?? []).map(({ x509 }) => certificatesIn(x509!)),
  );
  const texts = found.flatMap((one) => (one.status === 'fulfilled' ? one.value.map(textOfCertificate) : []));
  return cardOf({ ...person, certificates: [...new Set(texts)].map((x509) => ({ x509 })) });
}

/** What a file is called that holds only this card: "АннаИвановнаПетрова", or "anna" of her address. */
export function fileNameOf(card: VCard): string {
  const [[surname = '', name = '', middleName = ''] = []] = propertiesOf(card, 'N').map(componentsOf);
  const [fullName] = propertiesOf(card, 'FN').map(textOf);
  const [email] = propertiesOf(card, 'EMAIL').map(textOf);
  return name + middleName + surname || fullName || email?.replace(/@.*/s, '') || 'abook';
}

/** The cards of an address book: its own contacts first, then group by group down the tree. */
function addressBookTovCard(id: number): LateCard[] {
  dataBase.getLocalAddressBookById(id);
  const given = new Set<string>();
  return [...lateCards(contactsIn(id, given)), ...buildTree(id, given)];
}

const lateCards = (contacts: readonly LocalContact[]): LateCard[] =>
  contacts.map((contact) => () => fileCardOf({ ...contact, photo: getContactPhoto(contact.id!) }));

const buildTree = (parentId: number, given: Set<string>): LateCard[] =>
  dataBase.getChildGroups(parentId).flatMap(({ id, name, UID }) => {
    const contacts = contactsIn(id, given);
    const members = [...contacts, ...dataBase.getChildGroups(id)].map((member) => member.UID!);
    return [...lateCards(contacts), () => groupCard(UID, name, members), ...buildTree(id, given)];
  });

/**
 * A group names its members by their identifiers. Files of other programs bring some that several people share: `given` are
 * those that others have already.
 */
const contactsIn = (parentId: number, given: Set<string>): LocalContact[] =>
  [...dataBase.getChildContacts(parentId), ...(parentId === 0 ? dataBase.getStrayContacts() : [])]
    .map(toLocalContact)
    .filter(({ isInTheBasket }) => !isInTheBasket)
    .map((contact) => {
      const UID = contact.UID && !given.has(contact.UID) ? contact.UID : uuidv4();
      given.add(UID);
      return { ...contact, UID };
    });
