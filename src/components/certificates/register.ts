/*
 * Describes the certificates area as plain data: the placeholders for its empty lists and the
 * routes grouped under its service name. It brings no screens, store slices or start step, and
 * besides the type it imports nothing but icons.
 */
import { IdCard, MousePointerClick, ScrollText } from 'lucide-react';
import type { Area } from '../shell/area';

/**
 * The hint to select a certificate is the one placeholder here without needsProvider.
 */
const certificates: Area = {
  placeholders: {
    certificates: { icon: IdCard, text: 'Здесь пока нет сертификатов', needsProvider: true },
    myCertificates: { icon: IdCard, text: 'У вас пока нет личных сертификатов', needsProvider: true },
    requests: { icon: ScrollText, text: 'Здесь пока нет запросов на сертификат', needsProvider: true },
    certificateInfo: { icon: MousePointerClick, text: 'Выберите сертификат, чтобы увидеть его данные' },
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
};

export default certificates;
