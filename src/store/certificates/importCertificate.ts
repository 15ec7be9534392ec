import type {
  CertificateStoreName,
  CertificateImportParams,
  CertificateImportResult,
  ImportedFile,
  ImportedObject,
  StoreProposal,
} from '../../types/certificates';
import { nameOfStore } from '../../shared/certificates/nameOfStore';
import { someNames } from '../../shared/text/someNames';
import { timestampOf } from '../../shared/text/timestampOf';
import type { PkiItem } from '../../types/pkiItem';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { notifySuccess } from '../user/notifySuccess';
import { notifyFailure } from '../user/notifyFailure';
import { certificatesActions } from './certificatesSlice';
import type { ImportQuestion } from './certificatesState';
import { loadCertificatesWithStatuses } from './loadCertificatesWithStatuses';

/** If `state` is "failed", the error has already been shown. */
export type ImportOutcome =
  { readonly state: 'imported'; readonly file: ImportedFile } | { readonly state: 'cancelled' | 'failed' };

interface ImportOrder {
  /** The section of the certificates screen from which the user imports, such as "AddressBook". */
  readonly store: string;
  /** The user chooses a file when there is none. */
  readonly path?: string;
  /** Only certificate files are offered. */
  readonly addFromContacts?: boolean;
}

/** Imports a certificate, a CRL or a PKCS#12 file. `CertificateImportDialog` asks for the store or password if needed. */
export const importCertificate =
  (order: ImportOrder): AppThunk<Promise<ImportOutcome>> =>
  async (dispatch, getState) => {
    const route = selectErrorRoute(getState());
    let params: CertificateImportParams = { ...order, getBestStore: true };
    let question: ImportQuestion | undefined;
    try {
      for (;;) {
        const result = await requestMain('importCertificate', params);
        if (!result) return { state: 'cancelled' };
        if (result.success) {
          dispatch(tellUnseen(route, order.store, result, params.store));
          dispatch(tellOthers(route, result));
          dispatch(tellDamaged(route, result));
          if (result.root) await dispatch(offerToTrust(route, result.root));
          void dispatch(loadCertificatesWithStatuses({ isUpdateNeeded: true }));
          return { state: 'imported', file: result };
        }
        if (result.bestStore && hasNoChoice(result, order.store)) {
          const { path, digest, bestStore } = result;
          params = { ...params, path, digest, store: bestStore, getBestStore: false };
          continue;
        }
        question = { route, ...questionOf(result, order.store) };
        let answer = await dispatch(ask(question));
        // Trusting a root certificate needs a second confirmation, unless the user imports into the section of CAs.
        if (answer?.store === 'ROOT' && result.bestStore && order.store !== 'CaAndRoot') {
          question = { about: 'root', route, certificate: result.certificate };
          answer = (await dispatch(ask(question))) && answer;
        }
        if (!answer) return { state: 'cancelled' };
        params = { ...params, path: result.path, digest: result.digest, ...answer };
      }
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return { state: 'failed' };
    } finally {
      dispatch(endQuestion(question));
    }
  };

/** Offers to install the root certificate as trusted, because the imported certificate is useless without it. */
const offerToTrust =
  (route: string, certificate: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const question = { about: 'root', route, certificate } as const;
    try {
      if (await dispatch(ask(question))) await requestMain('trustRoot', certificate);
    } catch (error) {
      dispatch(notifyFailure(route, error));
    } finally {
      dispatch(endQuestion(question));
    }
  };

/** Asks for the store of a certificate that a web service has sent. Returns undefined if the user cancels. */
export const chooseStoreForService =
  (certificate: PkiItem, bestStore: CertificateStoreName): AppThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    const about = { about: 'store', bestStore, store: 'AddressBook', isFromService: true } as const;
    const question = { route: selectErrorRoute(getState()), certificate, ...about };
    const answer = await dispatch(ask(question));
    dispatch(endQuestion(question));
    return answer?.store;
  };

/** Asks whether to trust a root certificate from a web service, and everything that it issues. */
export const mayBecomeRoot =
  (certificate: PkiItem, service: string): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const route = selectErrorRoute(getState());
    const question = { about: 'root', route, certificate, service } as const;
    const answer = await dispatch(ask(question));
    dispatch(endQuestion(question));
    return answer !== undefined;
  };

export const SECTIONS_WITHOUT_STORE: readonly string[] = ['CRL', 'Request', 'KEYS'];

/**
 * Whether to import into `bestStore` without asking, because the open section, such as "KEYS", is no store that could be offered
 * instead. Root certificates always need a question, because importing them means trusting them.
 */
const hasNoChoice = ({ bestStore, certificate }: StoreProposal, section: string): boolean =>
  SECTIONS_WITHOUT_STORE.includes(section) && bestStore !== 'ROOT' && !certificate.isSelfSigned;

const questionOf = (result: Exclude<CertificateImportResult, ImportedFile>, store: string) =>
  result.bestStore
    ? ({ about: 'store', bestStore: result.bestStore, certificate: result.certificate, store } as const)
    : ({ about: 'password', path: result.path, isWrong: result.isPasswordWrong } as const);

export type ImportAnswer = Pick<CertificateImportParams, 'store' | 'getBestStore' | 'password'>;

let giveAnswer: ((answer?: ImportAnswer) => void) | undefined;

/** Shows a question and returns the answer. If another question is still open, that one is cancelled. */
const ask =
  (question: ImportQuestion): AppThunk<Promise<ImportAnswer | undefined>> =>
  (dispatch) => {
    giveAnswer?.();
    dispatch(certificatesActions.setImportQuestion(question));
    return new Promise((resolve) => (giveAnswer = resolve));
  };

const endQuestion =
  (question: ImportQuestion | undefined): AppThunk =>
  (dispatch, getState) => {
    if (question && getState().certificate.importQuestion === question) {
      dispatch(certificatesActions.setImportQuestion(undefined));
    }
  };

/** Called by the dialog, which stays open until the import ends or asks again. Without `answer`, the import is cancelled. */
export function answerImport(answer?: ImportAnswer): void {
  const give = giveAnswer;
  giveAnswer = undefined;
  give?.(answer);
}

const NAMED = 3;

const nameOf = ({ itemType, certificate }: ImportedObject): string => {
  const name = `«${/^CN=(.*)$/m.exec(certificate)?.[1]?.trim() ?? certificate}»`;
  return itemType === 'crl' ? `список отзыва ${name}` : name;
};

/**
 * Reports an import into a section that is not open, because the user would not see it in the list. If the user has just chosen
 * another store instead of the open one, no notice is needed. A PKCS#12 file without private keys is always reported.
 */
const tellUnseen =
  (
    route: string,
    section: string,
    { itemType, certificate = '', hasNoKey }: ImportedFile,
    store = section,
  ): AppThunk =>
  (dispatch) => {
    const told = (title: string) =>
      dispatch(notifySuccess(route, { title, operation: 'Импорт сертификата' }));
    if (itemType === 'cer' && SECTIONS_WITHOUT_STORE.includes(section)) {
      told(
        `Импортирован сертификат ${nameOf({ itemType, certificate })} в хранилище «${nameOfStore(store)}»`,
      );
    }
    if (itemType === 'crl' && section !== 'CRL') told(`Импортирован ${nameOf({ itemType, certificate })}`);
    if (hasNoKey) told('Импортирован pfx-контейнер без закрытых ключей, в нём были только сертификаты');
    else if (itemType === 'pfx' && section !== 'MyAll') told('Импортирован pfx-контейнер');
  };

/** Reports other certificates and CRLs from the same file, which the user may not expect. */
const tellOthers =
  (route: string, { others = [] }: ImportedFile): AppThunk =>
  (dispatch) => {
    if (others.length === 0) return;
    const title = `Из того же файла импортировано: ${someNames(others.map(nameOf), NAMED)}`;
    dispatch(notifySuccess(route, { title, operation: 'Импорт сертификата' }));
  };

const tellDamaged =
  (route: string, { damaged = 0 }: ImportedFile): AppThunk =>
  (dispatch) => {
    if (damaged === 0) return;
    const title = `Импортировано не всё: в файле повреждено сертификатов и списков отзыва: ${damaged}`;
    dispatch(notifyFailure(route, [{ title, operation: 'Импорт сертификата', timestamp: timestampOf() }]));
  };
