/*
 * Assigns a Lucide icon to the local, LDAP and CardDAV address book types.
 */
import { BookUser, FolderTree, ServerCog } from 'lucide-react';
import { AddressBookType } from '../../../constants/addressBooks';

export const BOOK_ICONS = {
  [AddressBookType.local]: BookUser,
  [AddressBookType.LDAP]: FolderTree,
  [AddressBookType.cardDav]: ServerCog,
};
