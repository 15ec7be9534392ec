import type { CertificateStoreName, KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';

export type CertificateSection = 'MyAll' | 'AddressBook' | 'CaAndRoot' | 'CRL' | 'Request' | 'KEYS';

/** Question that the user has to answer before a file can be imported. */
export type ImportQuestion = {
  /** The tab that started the import. Only this tab shows the question, which would be confusing on another one. */
  readonly route: string;
} & (
  | {
      readonly about: 'store';
      readonly bestStore: CertificateStoreName;
      /**
       * The store that is offered besides `bestStore`: that of the open section, or "AddressBook" for a certificate from a web
       * service. Only `bestStore` is offered if the open section is no store.
       */
      readonly store: string;
      readonly isFromService?: boolean;
      readonly certificate: PkiItem;
    }
  | { readonly about: 'password'; readonly path: string; readonly isWrong: boolean }
  /** Whether to trust a root certificate and everything that it issues. `service` is the web service that asks for this. */
  | { readonly about: 'root'; readonly certificate: PkiItem; readonly service?: string }
);

/** State of the panel for choosing certificates. */
export interface CertificateChoice {
  /** The form that uses the selection, such as "processSign" or "mailAccount.3". Each tick takes effect there at once. */
  readonly typeOperation: string;
  readonly showPanel: boolean;
  readonly title: string;
  /** Stores whose certificates are offered, such as "MY". */
  readonly typeCertificates: readonly string[];
  readonly selectedCerts: readonly PkiItem[];
  readonly searchString: string;
}

export interface CertificatesState {
  menuChoosed: CertificateSection;
  /** Certificates and revocation lists of all stores. */
  userCertsList: PkiItem[];
  /** Results of checking certificates that no store holds, such as those of contacts, by thumbprint. */
  verdictsElsewhere: Record<string, Pick<PkiItem, 'status' | 'reason'>>;
  /** Thumbprints of certificates that were checked and cannot be used for encryption. */
  notForEncryption: Record<string, true>;
  /** Ids of the ticked rows, by section of the certificates screen. `selectedCertId` has the current row of each section. */
  checkedCertsIds: Record<string, readonly string[]>;
  selectedCertId: Record<string, string>;
  settingsCertificatesPanel: CertificateChoice;
  /**
   * True while the stores are read from disk again, as when the user refreshes the list. `isCertificatesLoading` is true during
   * any load.
   */
  isCertLoading: boolean;
  isCertificatesLoading: boolean;
  /**
   * Time of the last change to certificates, CRLs or keys. Older verdicts are checked again. Also renewed every few hours, so
   * that no verdict gets too old.
   */
  storesChangedAt: number;

  containers: readonly KeyContainer[];
  isContainersLoading: boolean;
  /** Keyed by the full route of the tab that shows containers, like the next two fields. */
  showPropertyContainerstsPage: Record<string, boolean>;
  idsOfSelectedContainers: Record<string, readonly string[]>;
  selectedContainerId: Record<string, string>;

  /** The question that `CertificateImportDialog` shows. The import waits for the answer. */
  importQuestion?: ImportQuestion;

  /** Shown in the panel for details. */
  certToShow?: PkiItem;
  /** By full route: the thumbprint of the certificate that was clicked last. */
  clickedCert: Record<string, string>;
}

declare module '../state' {
  interface RootState {
    readonly certificate: CertificatesState;
  }
}

export const initialCertificatesState: CertificatesState = {
  menuChoosed: 'MyAll',
  userCertsList: [],
  verdictsElsewhere: {},
  notForEncryption: {},
  checkedCertsIds: {},
  selectedCertId: {},
  settingsCertificatesPanel: {
    typeOperation: 'sign',
    showPanel: false,
    title: 'Добавить сертификат',
    typeCertificates: [],
    selectedCerts: [],
    searchString: '',
  },
  isCertLoading: false,
  isCertificatesLoading: false,
  storesChangedAt: 0,
  containers: [],
  isContainersLoading: false,
  showPropertyContainerstsPage: {},
  idsOfSelectedContainers: {},
  selectedContainerId: {},
  clickedCert: {},
};
