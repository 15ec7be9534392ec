import { loadTrustedServices } from '../../store/webApi/allowedServices';
import { endCommand, receiveQuestion } from '../../store/webApi/questions';
import { webApiActions, webApiSlice } from '../../store/webApi/webApiSlice';
import type { Area } from '../shell/area';
import { ApiAccessConsentDialog } from './ApiAccessConsentDialog';
import { DiagnosticsConsentDialog } from './DiagnosticsConsentDialog';
import { LocalApiApprovalDialog } from './LocalApiApprovalDialog';
import { TrustedServiceEditForm } from './TrustedServiceEditForm';

const { changeTrustedServiceDraft } = webApiActions;

const webApi: Area = {
  slices: [webApiSlice],
  screens: [
    {
      path: '/trustedServiceSettings/:index',
      title: (_, key) => key,
      Component: TrustedServiceEditForm,
    },
  ],
  certificateOwners: {
    signTrustedService: {
      isSingle: true,
      searchHint: 'Укажите личный сертификат',
      add: (signCertificate, { key }) =>
        changeTrustedServiceDraft({ key, serviceDraft: { signCertificate } }),
      remove: (_, { key }) => changeTrustedServiceDraft({ key, serviceDraft: { signCertificate: null } }),
    },
  },
  dialogs: [LocalApiApprovalDialog, ApiAccessConsentDialog, DiagnosticsConsentDialog],
  channels: { APIParams: receiveQuestion, commandOver: endCommand },
  service: { name: 'Документы', routes: ['trustedServiceSettings'] },
  start: loadTrustedServices,
};
export default webApi;
