import { IdCard, MousePointerClick, ScrollText } from 'lucide-react';
import { certificatesSlice } from '../../store/certificates/certificatesSlice';
import { loadCertificates, loadChangedCertificates } from '../../store/certificates/loadCertificates';
import { CertificatePickerPanel } from '../certificateViews/picker/CertificatePickerPanel';
import type { Area } from '../shell/area';
import { CertificateImportDialog } from './import/CertificateImportDialog';

const certificates: Area = {
  slices: [certificatesSlice],
  dialogs: [CertificateImportDialog],
  panels: [
    {
      routes: [
        'processFileTab',
        'signProfileSettings',
        'addMailAccount',
        'editMailAccount',
        'newContact',
        'editContact',
        'trustedServiceSettings',
        'APIExportCertificate',
      ],
      order: 40,
      Component: CertificatePickerPanel,
    },
  ],
  placeholders: {
    certificates: { icon: IdCard, text: 'Здесь пока нет сертификатов', needsProvider: true },
    myCertificates: { icon: IdCard, text: 'У вас пока нет личных сертификатов', needsProvider: true },
    requests: { icon: ScrollText, text: 'Здесь пока нет запросов на сертификат', needsProvider: true },
    certificateInfo: { icon: MousePointerClick, text: 'Выберите сертификат, чтобы увидеть его данные' },
    chooseCertificates: { icon: IdCard, text: 'Сертификаты не найдены', needsProvider: true },
    CRL: { icon: ScrollText, text: 'Здесь пока нет списков отзыва', needsProvider: true },
  },
  service: {
    name: 'Сертификаты',
    routes: [
      'settings',
      'containers',
      'certificateRequest',
      'APIImportCertificate',
      'APIExportCertificate',
      'APICertificateInformation',
    ],
  },
  channels: { certificatesChanged: loadChangedCertificates },
  start: () => loadCertificates(),
};

export default certificates;
