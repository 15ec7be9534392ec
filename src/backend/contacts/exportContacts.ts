import { componentsOf, propertiesOf, textOf, type VCard } from '../../../platform/vcard/VCard';
import { readVCards } from '../../../platform/vcard/readVCards';
import { writeVCard } from '../../../platform/vcard/writeVCard';
import { AddressBookType } from '../../constants/addressBooks';
import { contactRowId, contactType } from '../../shared/contactIds';
import { toLocalContact } from '../../shared/localContacts';
import { uuidv4 } from '../../shared/uuidv4';
import type { LocalContact } from '../../types/contacts';
import { dataBase } from '../singletons';
import { groupCard } from './cards/groupCards';
import { cardOf } from './cards/localContactsTovCard';

/** The content of a file of cards. */
export const writeVCards = (cards: readonly VCard[]): string => cards.map(writeVCard).join('\r\n');

/** The card of a stored contact of any source. In a CardDAV account it has one, which holds more than it shows. */
export function cardOfContact(id: number | string): VCard {
  const row = contactRowId(id);
  switch (contactType(id)) {
    case AddressBookType.local:
      return cardOf(dataBase.getLocalContact(row));
    case AddressBookType.LDAP:
      return cardOf(dataBase.getLdapContact(row));
    case AddressBookType.cardDav:
      return readVCards(dataBase.getCardDavContact(row).vCard ?? '')[0]!;
  }
}

/** What a file is called that holds only this card: "АннаИвановнаПетрова", or "anna" of her address. */
export function fileNameOf(card: VCard): string {
  const [[surname = '', name = '', middleName = ''] = []] = propertiesOf(card, 'N').map(componentsOf);
  const [fullName] = propertiesOf(card, 'FN').map(textOf);
  const [email] = propertiesOf(card, 'EMAIL').map(textOf);
  return name + middleName + surname || fullName || email?.replace(/@.*/s, '') || 'abook';
}

/** The cards of an address book: its own contacts first, then group by group down the tree. */
export function addressBookTovCard(id: number): VCard[] {
  dataBase.getLocalAddressBookById(id);
  return [...contactsIn(id).map(cardOf), ...buildTree(id)];
}

const buildTree = (parentId: number): VCard[] =>
  dataBase.getChildGroups(parentId).flatMap(({ id, name, UID }) => {
    const contacts = contactsIn(id);
    const members = [...contacts, ...dataBase.getChildGroups(id)].map((member) => member.UID!);
    return [...contacts.map(cardOf), groupCard(UID, name, members), ...buildTree(id)];
  });

/** Without an identifier a contact could not be named as a member of its group. */
const contactsIn = (parentId: number): LocalContact[] =>
  dataBase
    .getChildContacts(parentId)
    .map(toLocalContact)
    .filter(({ isInTheBasket }) => !isInTheBasket)
    .map((contact) => ({ ...contact, UID: contact.UID || uuidv4() }));
