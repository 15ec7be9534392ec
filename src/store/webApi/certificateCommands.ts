/*
 * Carries out the certificate commands of web services, from the tab that opens for a command to
 * the answer that ends it. The key of the command is part of the route of its tab, and the
 * certificates chosen for export and the template of a request are stored under the same key.
 * Accepting an import or export sends the answer first and closes the tab afterwards. Sending
 * removes the question from the state, so a cancellation that follows the closing finds nothing
 * left to refuse.
 */
import { BUILTIN_REQUEST_TEMPLATES, KEY_USAGE_SETS } from '../../constants/requestTemplates';
import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import { storeForService } from '../../shared/certificates/storeForService';
import type { CertificateStoreName, CertificateRequestTemplate } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import type { ApiQuestion, CertificateSection } from '../../types/webApi';
import { certificatesActions } from '../certificates/certificatesSlice';
import { chooseStoreForService, mayBecomeRoot } from '../certificates/importCertificate';
import { requestsActions } from '../certificates/request/requestsSlice';
import type { AppThunk } from '../state';
import { fullRoute } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { userActions } from '../user/userSlice';
import { answerCommand } from './answers';
import { selectCommand } from './commandTabs';
import { webApiActions } from './webApiSlice';

type Command<
  K extends 'importCertificate' | 'exportCertificates' | 'showCertificate' | 'certificateRequest',
> = ApiQuestion<K>;

/**
 * The parent route is read before the new tab is created, so it comes from the state in which the
 * command arrived.
 */
const open =
  (path: string, key: string, label: string): AppThunk =>
  (dispatch, getState) => {
    const parentRoute = selectErrorRoute(getState());
    dispatch(userActions.createNewTab({ route: fullRoute(path, key), label, parentRoute, isUnasked: true }));
  };

export const openCertificateImportTabFromRequest = ({ parsedURL }: Command<'importCertificate'>): AppThunk =>
  open('/APIImportCertificate/:index', parsedURL.key, 'Импорт сертификата');

export const openCertificateInfoTabFromRequest = ({ parsedURL }: Command<'showCertificate'>): AppThunk =>
  open('/APICertificateInformation/:index', parsedURL.key, 'Информация о сертификате');

export const openCertificateExportTabFromRequest =
  (command: Command<'exportCertificates'>): AppThunk =>
  (dispatch) => {
    dispatch(open('/APIExportCertificate/:index', command.parsedURL.key, 'Экспорт сертификата'));
    dispatch(openExportCertificateChoice(command));
  };

/** Opens the panel where the user chooses certificates to export. It starts with those that are already chosen. */
export const openExportCertificateChoice =
  ({ parsedURL, question }: Command<'exportCertificates'>): AppThunk =>
  (dispatch, getState) => {
    // The key is part of `typeOperation`, for example `APIExportCerts.a42`, which ties the choice
    // in this shared panel to one command. Before the first choice there is no list under the key,
    // so the panel starts empty.
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Выберите сертификат',
        typeCertificates: question.store,
        addCert: getState().webApi.exportedCertificates[parsedURL.key] ?? [],
        typeOperation: `APIExportCerts.${parsedURL.key}`,
      }),
    );
  };

/**
 * Also true if no export command has this key, because the missing `multy` counts as false.
 */
export const isSingleExport = (state: Parameters<typeof selectCommand>[0], key: string): boolean =>
  !selectCommand(state, 'exportCertificates', key)?.question.multy;

/**
 * For a single export the list starts empty each time, so a new choice replaces the old one:
 * choosing a and then b leaves b. With `multy` the same steps leave a and b.
 */
export const addForExport =
  (certificate: PkiItem, key: string): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const before = isSingleExport(state, key) ? [] : (state.webApi.exportedCertificates[key] ?? []);
    dispatch(webApiActions.chooseForExport({ key, certificates: addCertificates(before, [certificate]) }));
  };

export const removeFromExport =
  (certificates: readonly PkiItem[], key: string): AppThunk =>
  (dispatch, getState) => {
    const left = withoutCertificates(getState().webApi.exportedCertificates[key] ?? [], certificates);
    dispatch(webApiActions.chooseForExport({ key, certificates: left }));
  };

/**
 * Accepts the certificate that a web service wants to import. If the service has not named a store, the user chooses one, unless
 * the certificate is that of another person. The user must also agree if it becomes a trusted root certificate.
 */
export const acceptImport =
  (command: Command<'importCertificate'>): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { storeName, bestStore, cert } = command.question;
    // An empty `storeName` means that the service has named none. With `AddressBook` as the best
    // store, that store is then taken without asking.
    const isSettled = storeName !== '' || bestStore === 'AddressBook';
    const store = isSettled
      ? storeName || 'AddressBook'
      : await dispatch(chooseStoreForService(cert, bestStore as CertificateStoreName));
    // Without a store, nothing is answered and the tab stays open, so the user can accept again or
    // close it.
    if (!store) return;
    // A named store can still lead to the root store: `CaAndRoot` does so for a certificate whose
    // best store is `ROOT`, but not for one whose best store is `CA`. The answer keeps the name
    // `CaAndRoot`.
    const isRoot = storeForService(store, bestStore as CertificateStoreName, cert) === 'ROOT';
    if (isRoot && !(await dispatch(mayBecomeRoot(cert, command.parsedURL.hostname)))) return;
    dispatch(answerCommand(command, { store, isCanceled: false }));
    dispatch(userActions.closeTab(fullRoute('/APIImportCertificate/:index', command.parsedURL.key)));
  };

/**
 * If nothing has been chosen, the service gets an empty list that is not marked as canceled.
 */
export const acceptExport =
  (command: Command<'exportCertificates'>): AppThunk =>
  (dispatch, getState) => {
    const { key } = command.parsedURL;
    const certs = getState().webApi.exportedCertificates[key] ?? [];
    dispatch(answerCommand(command, { certs, isCanceled: false }));
    dispatch(userActions.closeTab(fullRoute('/APIExportCertificate/:index', key)));
  };

type Usages = CertificateRequestTemplate['Extensions']['KeyUsage'];

/** Returns the usages that the service has requested, followed by all others, which the user can add. */
function withOthers(named: Usages = [], all: Usages = []): NonNullable<Usages> {
  // Usages are matched by `Name`. If both lists have one, the entry of the service is kept with
  // its own flags, and the added ones are off and can be changed.
  const known = new Set(named.map(({ Name }) => Name));
  const others = all.filter(({ Name }) => !known.has(Name));
  return [...named, ...others.map((usage) => ({ ...usage, DefaultValue: false, ProhibitChange: false }))];
}

/** Opens the form for a certificate request with the template of a web service. */
export const openCertificateRequestTabFromRequest =
  ({ parsedURL: { key }, question: { template } }: Command<'certificateRequest'>): AppThunk =>
  (dispatch) => {
    const { KeyUsage, ExtendedKeyUsage } = template.Extensions;
    const [byDefault] = BUILTIN_REQUEST_TEMPLATES.TEMPLATES;
    // A list that the service has left out stays out, so the form does not offer usages for it. An
    // empty list is different: it is filled with all known usages, each switched off.
    const CRTemplate: CertificateRequestTemplate = {
      RDN: template.RDN,
      Extensions: {
        KeyUsage: KeyUsage && withOthers(KeyUsage, KEY_USAGE_SETS.SignAndEncrypt),
        ExtendedKeyUsage:
          ExtendedKeyUsage && withOthers(ExtendedKeyUsage, byDefault?.Extensions.ExtendedKeyUsage),
      },
      MarkExportable: template.MarkExportable,
    };
    // The template is stored before the tab opens, so it is already in place under the key when
    // the form appears.
    dispatch(requestsActions.changeSelectedCertReqTemplate({ index: key, CRTemplate }));
    dispatch(open('/certificateRequest/:index', key, 'Запрос на сертификат'));
  };

/**
 * This tab has no key of a command and is not marked as unasked, unlike those that `open` creates.
 */
export const openCertificateSection =
  (section: CertificateSection): AppThunk =>
  (dispatch, getState) => {
    dispatch(certificatesActions.changeMenuChoosed(section));
    const parentRoute = selectErrorRoute(getState());
    dispatch(userActions.createNewTab({ route: '/settings', label: 'Сертификаты', parentRoute }));
  };
