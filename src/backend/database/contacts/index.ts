export {
  deleteCardDavAccount,
  getCardDavAccount,
  getCardDavAccounts,
  getCardDavAddressBook,
  getLastUpdateTime,
  modifyCardDavAccount,
  saveCardDavAccount,
  saveCardDavAddressBook,
  setCardDavSyncFailFlag,
  setLastUpdateTime,
} from './cardDavAccounts';
export {
  cardDavContactsChangeBasketState,
  deletCardDavContactsById,
  getAllCardDavContactsAsLdapContacts,
  getCardDavContact,
  getCardDavContactAsLdapContact,
  getCardDavContacts,
  getCardDavMarks,
  moveCardDavContact,
  saveCardDavContacInfo,
  takeOverCardDavContacts,
  updateCardDavContacInfo,
} from './cardDavContacts';
export { getLdapContact, ldapKeepOnly, ldapUpdateContacts } from './ldapContacts';
export { ldapFindRoot, ldapGetModifyDate, ldapSetModifyDate } from './ldapFolders';
export {
  getAllLdapProfiles,
  noteLdapDownload,
  setLdapSyncFailFlag,
  updateLdapProfileSearchBase,
  updateLdapProfileUpdateDate,
} from './ldapProfiles';
export { addContactAddress, addContactEmails, addContactTelephone, newContact } from './olderContacts';
export { getContactsByRecentMessages } from './recentContacts';
