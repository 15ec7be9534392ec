import { contactRowId } from '../../shared/contacts/contactIds';
import { toLocalContact } from '../../shared/contacts/localContacts';
import type {
  ContactGroup,
  DuplicateContactsGroup,
  LocalContact,
  MergedContacts,
  MergeOrder,
  VCardImportResult,
} from '../../types/contacts';
import type { ServiceResult } from '../../types/errors';
import type { VCardImportRequest } from '../../types/messages';
import { requestMain } from './requestMain';

/** The built-in address book comes first. */
export const loadLocalAddressBooks = (): Promise<Pick<ContactGroup, 'id' | 'name'>[]> =>
  requestMain('getLocalAddressBooks');

/** Gives the new book's id. */
export const requestCreateNewAddressBook = (name: string): Promise<number> =>
  requestMain('createNewAddressBook', name);

/** False when the name could not be written. */
export const requestEditAddressBook = (name: string, id: number): Promise<boolean> =>
  requestMain('editAddressBook', { name, id });

/** The contacts of the book and of its groups go to the basket. */
export const requestDeleteLocalAddressBook = (id: number): Promise<void> =>
  requestMain('deleteLocalAddressBook', id);

/** The groups directly inside an address book. */
export const loadAddressBookChildGroups = (id: number): Promise<ContactGroup[]> =>
  requestMain('getAddressBookChildGroups', id);

/** Gives the new group's id; `parentId` is an address book or a group. */
export const requestCreateNewContactsGroup = (name: string, parentId: number): Promise<number> =>
  requestMain('createNewContactsGroup', { name, id: parentId });

/** False when the name could not be written. */
export const requestEditContactsGroup = (
  name: string,
  id: number,
  parentGroupId?: number,
): Promise<boolean> => requestMain('editContactsGroup', { name, id, parentGroupId });

/** The contacts of the group and of all groups in it go to the basket. */
export const requestDeleteContactsGroup = (id: number): Promise<void> =>
  requestMain('deleteContactsGroup', id);

/** The groups directly inside a group. */
export const loadChildGroups = (id: number): Promise<ContactGroup[]> => requestMain('getChildGroups', id);

/** The contacts directly in an address book or group, those in the basket too. */
export const loadChildContacts = async (id: number): Promise<LocalContact[]> =>
  (await requestMain('getChildContacts', id)).map(toLocalContact);

/** The contact leaves the group that it was in. */
export const requestPutContactIntoGroup = (contactId: string | number, groupId: number): Promise<void> =>
  requestMain('putContactIntoGroup', { contactId: contactRowId(contactId), parentGroupId: groupId });

/** Gives the counts, and the notice that tells of them. */
export const requestImportFromvCard = (
  request: VCardImportRequest,
): Promise<Required<ServiceResult<VCardImportResult>>> => requestMain('importFromvCard', request);

/** Contacts of any source; gives the path of the file, or nothing when the user cancels. */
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

/** Gives what each group has become. */
export const requestMergeContacts = (
  orders: readonly MergeOrder[],
): Promise<Required<ServiceResult<MergedContacts>>> => requestMain('mergeContacts', orders);
