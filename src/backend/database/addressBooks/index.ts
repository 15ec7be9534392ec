export { getContactsColumnsSettings, setContactsColumnsSettings } from './columnsSettings';
export {
  getChildContacts,
  getChildContacts as getAddressBookChildContacts,
  putContactIntoGroup,
  removeContactFromGroup,
} from './groupMembers';
export {
  createAddressBook,
  createGroup,
  editAddressBook,
  editContactsGroup,
  getChildGroups,
  getChildGroups as getAddressBookChildGroups,
  getLocalAddressBookById,
  getLocalAddressBooks,
  groupByGroup,
  removeGroup,
  removeGroup as removeAddressBook,
} from './groupTree';
