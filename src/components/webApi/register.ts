/*
 * Plugs the screens, certificate choices, dialogs and incoming commands of web services into the
 * shell. Questions that arrive through `channels` go into the store, where dialogs and tabs can
 * take them up. Screens and certificate owners are tied to one command or service by the key in
 * their route. Except for `start`, the object only names handlers, and the work is done in the
 * store.
 */
import { readableNames } from '../../shared/text/readableNames';
import { loadTrustedServices } from '../../store/webApi/allowedServices';
import {
  addForExport,
  openCertificateSection,
  removeFromExport,
  isSingleExport,
} from '../../store/webApi/certificateCommands';
import { cancelCommandOfClosedTab, selectServiceOfCommand } from '../../store/webApi/commandTabs';
import { receiveFiles } from '../../store/webApi/documentCommands';
import { endCommand, receiveQuestion, showCommand } from '../../store/webApi/questions';
import { webApiActions, webApiSlice } from '../../store/webApi/webApiSlice';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { ApiAccessConsentDialog } from './ApiAccessConsentDialog';
import { sanitizeLetterCommand } from './sanitizeLetterCommand';
import { DiagnosticsConsentDialog } from './DiagnosticsConsentDialog';
import { keepUsedWindow } from './keepUsedWindow';
import { LocalApiApprovalDialog } from './LocalApiApprovalDialog';
import { MissingFilesDialog } from './MissingFilesDialog';

const { changeTrustedServiceDraft } = webApiActions;

const webApi: Area = {
  slices: [webApiSlice],
  screens: [
    {
      path: '/trustedServiceSettings/:index',
      // The key is the host with its port, as in `/trustedServiceSettings/:a.example:8443`, so
      // each service gets its own title.
      title: (_, key) => readableNames(key),
      Component: lazyPart('TrustedServiceEditForm'),
    },
    {
      path: '/APIImportCertificate/:index',
      title: 'Импорт сертификата',
      Component: lazyPart('ApiCertificateImportScreen'),
    },
    {
      path: '/APIExportCertificate/:index',
      title: 'Экспорт сертификата',
      Component: lazyPart('ApiCertificateExportScreen'),
    },
    {
      path: '/APICertificateInformation/:index',
      title: 'Информация о сертификате',
      Component: lazyPart('ApiCertificateInfoScreen'),
    },
  ],
  certificateOwners: {
    APIExportCerts: {
      // Depends on the question stored under this key: one service may ask for a single
      // certificate, another for several.
      isSingle: (state, { key }) => isSingleExport(state, key),
      add: (certificate, { key }) => addForExport(certificate, key),
      remove: (certificate, { key }) => removeFromExport([certificate], key),
    },
    signTrustedService: {
      isSingle: true,
      searchHint: 'Укажите личный сертификат',
      // Changes only the draft, which is saved separately.
      add: (signCertificate, { key }) =>
        changeTrustedServiceDraft({ key, serviceDraft: { signCertificate } }),
      // Null records that the certificate was taken away; a field missing from the draft would
      // count as unchanged.
      remove: (_, { key }) => changeTrustedServiceDraft({ key, serviceDraft: { signCertificate: null } }),
    },
  },
  dialogs: [LocalApiApprovalDialog, ApiAccessConsentDialog, DiagnosticsConsentDialog, MissingFilesDialog],
  channels: {
    // The letter must be rebuilt before the question is stored, or the raw text would be what gets
    // shown and signed. Other kinds of questions pass through unchanged.
    APIParams: (question) => receiveQuestion(sanitizeLetterCommand(question)),
    apiFiles: receiveFiles,
    openCertificates: openCertificateSection,
    commandRepeated: showCommand,
    commandOver: endCommand,
  },
  titleNote: selectServiceOfCommand,
  onTabClosed: cancelCommandOfClosedTab,
  service: { name: 'Документы', routes: ['trustedServiceSettings'] },
  start: () => (dispatch) => {
    // Adds window listeners that stay for the life of the page, so running `start` twice would
    // double them.
    dispatch(keepUsedWindow());
    void dispatch(loadTrustedServices());
  },
};
export default webApi;
