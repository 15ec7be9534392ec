import type {
  BestStore,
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

/** The failure has been told by then. */
export type ImportOutcome =
  { readonly state: 'imported'; readonly file: ImportedFile } | { readonly state: 'cancelled' | 'failed' };

interface ImportOrder {
  /** Where to: the section on the screen, or a store. */
  readonly store: string;
  /** The user chooses a file when there is none. */
  readonly path?: string;
  /** Only certificate files are offered. */
  readonly addFromContacts?: boolean;
}

/**
 * Brings a certificate, a revocation list or a PKCS#12 file into the stores. What has to be known before, the store or the
 * password, the user is asked in `CertificateImportDialog`.
 */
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
        // Whoever imports authorities has come to trust one.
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

/** Without its root the user's own certificate is of no use. */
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

/** Where a certificate that a web service has sent is to go; nothing when the user has changed his mind. */
export const chooseStoreForService =
  (certificate: PkiItem, bestStore: BestStore): AppThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    const about = { about: 'store', bestStore, store: 'AddressBook', isFromService: true } as const;
    const question = { route: selectErrorRoute(getState()), certificate, ...about };
    const answer = await dispatch(ask(question));
    dispatch(endQuestion(question));
    return answer?.store;
  };

/** Whether a web service may have a certificate trusted with all that it will issue. */
export const mayBecomeRoot =
  (certificate: PkiItem, service: string): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const route = selectErrorRoute(getState());
    const question = { about: 'root', route, certificate, service } as const;
    const answer = await dispatch(ask(question));
    dispatch(endQuestion(question));
    return answer !== undefined;
  };

/** Sections that show something else than certificates. */
export const NO_STORES: readonly string[] = ['CRL', 'Request', 'KEYS'];

/** There is only the store that fits. Whom to trust with all that he issues, the user decides all the same. */
const hasNoChoice = ({ bestStore, certificate }: StoreProposal, section: string): boolean =>
  NO_STORES.includes(section) && bestStore !== 'ROOT' && !certificate.isSelfSigned;

const questionOf = (result: Exclude<CertificateImportResult, ImportedFile>, store: string) =>
  result.bestStore
    ? ({ about: 'store', bestStore: result.bestStore, certificate: result.certificate, store } as const)
    : ({ about: 'password', path: result.path, isWrong: result.isPasswordWrong } as const);

export type ImportAnswer = Pick<CertificateImportParams, 'store' | 'getBestStore' | 'password'>;

let giveAnswer: ((answer?: ImportAnswer) => void) | undefined;

/** A question that is still open is taken back. */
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

/** For the dialog: it stays until the import has ended or asks again. Nothing gives the import up. */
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

/** What goes to another section than the one on the screen without a question would seem not to have come in at all. */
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
    if (itemType === 'cer' && NO_STORES.includes(section)) {
      told(
        `Импортирован сертификат ${nameOf({ itemType, certificate })} в хранилище «${nameOfStore(store)}»`,
      );
    }
    if (itemType === 'crl' && section !== 'CRL') told(`Импортирован ${nameOf({ itemType, certificate })}`);
    if (hasNoKey) told('Импортирован pfx-контейнер без закрытых ключей, в нём были только сертификаты');
    else if (itemType === 'pfx' && section !== 'MyAll') told('Импортирован pfx-контейнер');
  };

/** A file may hold more than the user has thought of. */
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
