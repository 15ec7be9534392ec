import { contactRowId } from '../../shared/contacts/contactIds';
import { toLocalContact } from '../../shared/contacts/localContacts';
import type {
  ContactGroup,
  DuplicateContactsGroup,
  LocalContact,
  MergedContacts,
  MergeContactsRequest,
  VCardImportResult,
} from '../../types/contacts';
import type { ServiceResult } from '../../types/errors';
import type { VCardImportRequest } from '../../types/messages';
import { requestMain } from './requestMain';

/** The built-in address book comes first. */
export const loadLocalAddressBooks = (): Promise<Pick<ContactGroup, 'id' | 'name'>[]> =>
  requestMain('getLocalAddressBooks');

/** Returns the id of the new address book. */
export const requestCreateNewAddressBook = (name: string): Promise<number> =>
  requestMain('createNewAddressBook', name);

/** Returns false if the new name could not be stored. */
export const requestEditAddressBook = (name: string, id: number): Promise<boolean> =>
  requestMain('editAddressBook', { name, id });

/** Moves the contacts of the book and of its groups to the basket, from which the user can restore them. */
export const requestDeleteLocalAddressBook = (id: number): Promise<void> =>
  requestMain('deleteLocalAddressBook', id);

export const loadAddressBookChildGroups = (id: number): Promise<ContactGroup[]> =>
  requestMain('getAddressBookChildGroups', id);

/** Returns the id of the new group. `parentId` is an address book or a group. */
export const requestCreateNewContactsGroup = (name: string, parentId: number): Promise<number> =>
  requestMain('createNewContactsGroup', { name, id: parentId });

/** Renames a group, and moves it if `parentGroupId` is given. Returns false if the new name could not be stored. */
export const requestEditContactsGroup = (
  name: string,
  id: number,
  parentGroupId?: number,
): Promise<boolean> => requestMain('editContactsGroup', { name, id, parentGroupId });

/** Moves the contacts of the group and of all groups in it to the basket, from which the user can restore them. */
export const requestDeleteContactsGroup = (id: number): Promise<void> =>
  requestMain('deleteContactsGroup', id);

export const loadChildGroups = (id: number): Promise<ContactGroup[]> => requestMain('getChildGroups', id);

/** Returns the contacts directly inside an address book or group, including deleted ones, which are in the basket. */
export const loadChildContacts = async (id: number): Promise<LocalContact[]> =>
  (await requestMain('getChildContacts', id)).map(toLocalContact);

/** Moves a contact to a group and removes it from the one that it was in. */
export const requestPutContactIntoGroup = (contactId: string | number, groupId: number): Promise<void> =>
  requestMain('putContactIntoGroup', { contactId: contactRowId(contactId), parentGroupId: groupId });

/** Returns the number of imported contacts, and a notice about it in `errorMsgs`. */
export const requestImportFromvCard = (
  request: VCardImportRequest,
): Promise<Required<ServiceResult<VCardImportResult>>> => requestMain('importFromvCard', request);

/** Exports contacts of any source to a vCard file. Returns its path, or undefined if the user cancels. */
export const requestExportvCard = (
  ids: readonly string[],
  createTmpFile = false,
): Promise<string | undefined> => requestMain('exportvCard', { ids, createTmpFile });

export const requestExportAddressBookTovCard = (
  idAddressBook: number,
  nameAddressBook: string,
): Promise<string | undefined> => requestMain('exportAddressBookTovCard', { idAddressBook, nameAddressBook });

/** Groups of local contacts that share an e-mail address. */
export const loadDuplicates = (): Promise<DuplicateContactsGroup[]> => requestMain('mergeContactsInGroup');

/** Returns the merged contact for each request, or null if merging has failed. */
export const requestMergeContacts = (
  orders: readonly MergeContactsRequest[],
): Promise<Required<ServiceResult<MergedContacts>>> => requestMain('mergeContacts', orders);
