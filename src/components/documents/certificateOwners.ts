import { documentsActions } from '../../store/documents/documentsSlice';
import { signProfilesActions } from '../../store/signProfiles/signProfilesSlice';
import { isSameCertificate } from '../../shared/certificateLists';
import type { Area } from '../shell/area';

const { changeSignCertificate, changeEncryptCertificates } = documentsActions;
const { changeCertificateSignInProfile, changeCertificateEntryptInProfile } = signProfilesActions;

/** What ticks in the panel for choosing certificates change: the settings of a tab, or a profile that is being edited. */
export const certificateOwners: Area['certificateOwners'] = {
  processSign: {
    isSingle: true,
    searchHint: 'Укажите личный сертификат',
    add: (cert, { route }) => changeSignCertificate({ index: route, cert }),
    remove: (_, { route }) => changeSignCertificate({ index: route, remove: true }),
  },
  processEncrypt: {
    add: (cert, { route }) => changeEncryptCertificates({ index: route, certs: [cert] }),
    remove: (removeCert, { route }) => changeEncryptCertificates({ index: route, removeCert }),
    contacts: {
      isChosen: ({ documents }, { id }, { route }) =>
        documents.processProps[route]?.contacts?.some((contact) => contact.id === id) ?? false,
      add: (contact, { route }) => changeEncryptCertificates({ index: route, contact }),
      remove: (removeContact, { route }) => changeEncryptCertificates({ index: route, removeContact }),
    },
  },
  sign: {
    isSingle: true,
    add: (certificate, { key }) => changeCertificateSignInProfile({ key, certificate }),
    remove: (_, { key }) => changeCertificateSignInProfile({ key, remove: true }),
  },
  encryption: {
    add: (certificate, { key }) => changeCertificateEntryptInProfile({ key, certificate }),
    remove: (removeCert, { key }) => changeCertificateEntryptInProfile({ key, removeCert }),
    contacts: {
      // A profile keeps certificates alone.
      isChosen: ({ settings }, { certificates }, { key }) => {
        const chosen = settings.settingsProfileDraft[key]?.selectedCertificatesOfEncryption ?? [];
        return Boolean(
          certificates?.length &&
          certificates.every((one) => chosen.some((other) => isSameCertificate(one, other))),
        );
      },
      add: (contact, { key }) => changeCertificateEntryptInProfile({ key, contact }),
      remove: (removeContact, { key }) => changeCertificateEntryptInProfile({ key, removeContact }),
    },
  },
};
