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
  getCardDavETags,
  setCardDavContactUrl,
  saveCardDavContacInfo,
  migrateCardDavContacts,
  updateCardDavContacInfo,
} from './cardDavContacts';
export { getLdapContact, deleteOtherLdapContacts, ldapUpdateContacts } from './ldapContacts';
export { ldapFindRoot, ldapGetModifyDate, ldapSetModifyDate } from './ldapFolders';
export {
  getAllLdapProfiles,
  markLdapSyncUnfinished,
  setLdapSyncFailFlag,
  updateLdapProfileSearchBase,
  updateLdapProfileUpdateDate,
} from './ldapProfiles';
export { addContactAddress, addContactEmails, addContactTelephone, newContact } from './olderContacts';
export { getContactsByRecentMessages } from './recentContacts';
