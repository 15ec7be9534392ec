/*
 * Maps each purpose of a chosen certificate to the actions for adding and removing it. The two
 * `process` entries change the tab found by `route`, the other two change the profile found by
 * `key`. The functions dispatch nothing themselves, they only return what is to be dispatched.
 * Entries for signing are marked `isSingle`, entries for encryption work with lists and also
 * accept contacts.
 */
import { documentsActions } from '../../store/documents/documentsSlice';
import { addContactsToProfile } from '../../store/signProfiles/addContactsToProfile';
import { signProfilesActions } from '../../store/signProfiles/signProfilesSlice';
import type { Area } from '../shell/area';

const { changeSignCertificate, changeEncryptCertificates } = documentsActions;
const { changeCertificateSignInProfile, changeCertificateEntryptInProfile } = signProfilesActions;

/** What a tick in the panel for choosing certificates changes: the settings of a tab, or a profile that is being edited. */
export const certificateOwners: Area['certificateOwners'] = {
  processSign: {
    isSingle: true,
    searchHint: 'Укажите личный сертификат',
    add: (cert, { route }) => changeSignCertificate({ index: route, cert }),
    // There is only one certificate to clear, so the argument is ignored and a flag is sent
    // instead.
    remove: (_, { route }) => changeSignCertificate({ index: route, remove: true }),
  },
  processEncrypt: {
    // Undefined while the tab has no entry in `processProps`.
    chosen: ({ documents }, { route }) => documents.processProps[route]?.encryptCertificates,
    // The action takes a list when adding, but a single certificate when removing.
    add: (cert, { route }) => changeEncryptCertificates({ index: route, certs: [cert] }),
    remove: (removeCert, { route }) => changeEncryptCertificates({ index: route, removeCert }),
    contacts: {
      chosen: ({ documents }, { route }) => documents.processProps[route]?.contacts,
      add: (contacts, { route }) => changeEncryptCertificates({ index: route, contacts }),
      remove: (removeContacts, { route }) => changeEncryptCertificates({ index: route, removeContacts }),
    },
  },
  sign: {
    isSingle: true,
    add: (certificate, { key }) => changeCertificateSignInProfile({ key, certificate }),
    remove: (_, { key }) => changeCertificateSignInProfile({ key, remove: true }),
  },
  encryption: {
    // Read from the draft of the profile, and undefined if there is no draft under this key.
    chosen: ({ settings }, { key }) => settings.settingsProfileDraft[key]?.selectedCertificatesOfEncryption,
    add: (certificate, { key }) => changeCertificateEntryptInProfile({ key, certificate }),
    remove: (removeCert, { key }) => changeCertificateEntryptInProfile({ key, removeCert }),
    contacts: {
      // Not a plain slice action like its neighbours, and it needs the route besides the key.
      add: (contacts, { key, route }) => addContactsToProfile(key, contacts, route),
      remove: (removeContacts, { key }) => changeCertificateEntryptInProfile({ key, removeContacts }),
    },
  },
};
