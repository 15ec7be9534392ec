/** Components that the first paint does not need, as one chunk that is loaded later. Areas get them from `lazyPart`. */
export { CertificatesScreen } from '../certificates/CertificatesScreen';
export { KeyContainersPage } from '../certificates/containers/KeyContainersPage';
export { CertificateRequestPage } from '../certificates/request/CertificateRequestPage';
export { MessageComposer } from '../composer/MessageComposer';
export { BindCertificatePanel } from '../contacts/BindCertificatePanel';
export { ContactViewScreen } from '../contacts/ContactViewScreen';
export { ContactsScreen } from '../contacts/ContactsScreen';
export { AddressBookSwitcher } from '../contacts/books/AddressBookSwitcher';
export { CardDavBookForm } from '../contacts/books/CardDavBookForm';
export { LdapAddressBookEditor } from '../contacts/books/LdapAddressBookEditor';
export { DuplicateContactsScreen } from '../contacts/duplicates/DuplicateContactsScreen';
export { ContactEditorScreen } from '../contacts/editor/ContactEditorScreen';
export { EncryptionCertificatePicker } from '../contacts/tree/EncryptionCertificatePicker';
export { AddDocumentsPanel } from '../documents/add/AddDocumentsPanel';
export { DocumentsScreen } from '../documents/archive/DocumentsScreen';
export { ProcessingResultScreen } from '../documents/result/ProcessingResultScreen';
export { SignAndEncryptScreen } from '../documents/sign/SignAndEncryptScreen';
export { VerifyScreen } from '../documents/verify/VerifyScreen';
export { JournalFilterPanel } from '../journal/JournalFilterPanel';
export { JournalScreen } from '../journal/JournalScreen';
export { MailFilterForm } from '../mail/filter/MailFilterForm';
export { MessageViewScreen } from '../mail/reading/MessageViewScreen';
export { AccountSettingsScreen } from '../mailAccounts/AccountSettingsScreen';
export { MailAccountWizard } from '../mailAccounts/wizard/MailAccountWizard';
export { AboutScreen } from '../settings/AboutScreen';
export { JournalSettingsPage } from '../settings/JournalSettingsPage';
export { SignProfileSettingsScreen } from '../signProfiles/editor/SignProfileSettingsScreen';
export { SignProfilesPanel } from '../signProfiles/panel/SignProfilesPanel';
export { MchdPanel } from '../signProfiles/powerOfAttorney/MchdPanel';
export { MarkedAreaSettingsPanel } from '../signProfiles/stamp/MarkedAreaSettingsPanel';
export {
  ApiCertificateExportScreen,
  ApiCertificateImportScreen,
  ApiCertificateInfoScreen,
} from '../webApi/CertificateScreens';
export { TrustedServiceEditForm } from '../webApi/TrustedServiceEditForm';
