/*
 * Looks up the photo of a contact where its type keeps it: in the local contact, in the LDAP
 * contact, or in the PHOTO property of the stored CardDAV card.
 */
import { propertiesOf, textOf } from '../../../platform/vcard/VCard';
import { readVCards } from '../../../platform/vcard/readVCards';
import { AddressBookType } from '../../constants/addressBooks';
import { contactRowId, contactType } from '../../shared/contacts/contactIds';
import { dataBase } from '../singletons';

/** Returns the photo as a URL, usually a `data:` URL. */
export function getContactPhoto(id: number | string): string | null | undefined {
  const row = contactRowId(id);
  switch (contactType(id)) {
    case AddressBookType.local:
      return dataBase.getLocalContacts([row])[0]?.photo;
    case AddressBookType.LDAP:
      return dataBase.getLdapContact(row).photo;
    case AddressBookType.cardDav: {
      const { vCard } = dataBase.getCardDavContact(row);
      // The empty card stands in for a missing vCard or one without cards, so the result is then
      // undefined. Of several photos the first is returned.
      const [card = []] = vCard ? readVCards(vCard) : [];
      return propertiesOf(card, 'PHOTO').map(textOf)[0];
    }
  }
}
