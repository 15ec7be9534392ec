/*
 * Registers the certificates area with the shell: its store slices, menu entry, screens, import
 * dialog, picker panel, placeholders and service routes. The three screens are given through
 * lazyPart by name, while the dialog and the panel are imported directly. At the start the area
 * loads the certificates, begins to watch them and loads the user's templates; later messages on
 * the certificatesChanged channel run the thunk that loads the changes. Placeholders can carry an
 * action, which opens the request form or the certificates section.
 */
import { IdCard, KeyRound, MousePointerClick, ScrollText } from 'lucide-react';
import { certificatesSlice } from '../../store/certificates/certificatesSlice';
import {
  loadCertificatesWithStatuses,
  loadChangedCertificates,
  watchCertificates,
} from '../../store/certificates/loadCertificatesWithStatuses';
import { openCertificateRequest } from '../../store/certificates/request/requestTabs';
import { requestsSlice } from '../../store/certificates/request/requestsSlice';
import { loadUserTemplates } from '../../store/certificates/request/templates';
import type { AppThunk, RootState } from '../../store/state';
import { selectCurrentRoute, selectIsProviderMissing } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import { CertificatePickerPanel } from '../certificateViews/picker/CertificatePickerPanel';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { CertificatesRefreshButton } from './CertificatesRefreshButton';
import { CertificateImportDialog } from './import/CertificateImportDialog';

/**
 * Opens the certificates section from the placeholder of an empty picker. The parent route is read
 * from the state at the moment of the click, so it is the tab on which the user was, not the one
 * that is being opened.
 */
const openSection: AppThunk = (dispatch, getState) =>
  dispatch(
    userActions.createNewTab({
      route: '/settings',
      label: 'Сертификаты',
      parentRoute: selectCurrentRoute(getState()),
    }),
  );

/** Without the crypto provider, the screen shows only a placeholder. */
const hasProvider = (state: RootState): boolean => !selectIsProviderMissing(state);

/**
 * The strings in `lazyPart` and the keys of `placeholders` are looked up by name, so renaming one
 * means changing its users too. `openCertificateRequest()` is called once when this module loads
 * and its result serves every click, whereas `openSection` is itself the thunk. The section hides
 * its drawer and search while the provider is missing, because both use `hasProvider`.
 */
const certificates: Area = {
  slices: [certificatesSlice, requestsSlice],
  menu: [{ label: 'Сертификаты', route: '/settings', icon: IdCard, order: 40 }],
  screens: [
    {
      path: '/settings',
      title: 'Сертификаты',
      Component: lazyPart('CertificatesScreen'),
      TitleExtras: CertificatesRefreshButton,
      isSection: true,
      hasDrawer: hasProvider,
      search: { isShown: hasProvider },
    },
    {
      path: '/containers/:index',
      title: 'Подключить с ключевого контейнера',
      Component: lazyPart('KeyContainersPage'),
    },
    {
      path: '/certificateRequest/:index',
      title: 'Запрос на сертификат',
      Component: lazyPart('CertificateRequestPage'),
    },
  ],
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
    myCertificates: {
      icon: IdCard,
      text: 'У вас пока нет личных сертификатов',
      needsProvider: true,
      action: {
        label: 'Создать запрос',
        route: '/certificateRequest/:index',
        run: openCertificateRequest(),
      },
    },
    requests: { icon: ScrollText, text: 'Здесь пока нет запросов на сертификат', needsProvider: true },
    certificateInfo: { icon: MousePointerClick, text: 'Выберите сертификат, чтобы увидеть его данные' },
    chooseCertificates: {
      icon: IdCard,
      text: 'Сертификаты не найдены',
      needsProvider: true,
      action: { label: 'Перейти к сертификатам', route: '/settings', run: openSection },
    },
    containers: { icon: KeyRound, text: 'Контейнеры отсутствуют', needsProvider: true },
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
  // Returns a thunk, so the area gets access to the store only when the shell dispatches it.
  start: () => (dispatch) => {
    // Neither load is awaited: watching begins at once, and a slow list of certificates does not
    // hold up the templates.
    void dispatch(loadCertificatesWithStatuses());
    dispatch(watchCertificates());
    void dispatch(loadUserTemplates());
  },
};

export default certificates;
