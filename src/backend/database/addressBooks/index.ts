export { getContactsColumnsSettings, setContactsColumnsSettings } from './columnsSettings';
export {
  getChildContacts,
  getChildContacts as getAddressBookChildContacts,
  getStrayContacts,
  moveToGroupOfDuplicates,
  putContactIntoGroup,
  putContactsIntoGroup,
  removeContactFromGroup,
} from './groupMembers';
export {
  createAddressBook,
  createGroup,
  editAddressBook,
  editContactsGroup,
  getChildGroups,
  getChildGroups as getAddressBookChildGroups,
  getGroupUids,
  getLocalAddressBookById,
  getLocalAddressBooks,
  groupByGroup,
  removeGroup,
  removeGroup as removeAddressBook,
} from './groupTree';
export {
  getLocalContact,
  getLocalContacts,
  getLocalContactUids,
  prepareNewContacts,
  saveLocalContacts,
} from './localContacts';
