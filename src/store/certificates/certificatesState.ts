import type { BestStore, KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';

/** The sections of the certificates screen. */
export type CertificateSection = 'MyAll' | 'AddressBook' | 'CaAndRoot' | 'CRL' | 'Request' | 'KEYS';

/** Asked before a file can be imported. */
export type ImportQuestion = {
  /** The tab that has asked: on any other it would seem to be about what is shown there. */
  readonly route: string;
} & (
  | {
      readonly about: 'store';
      readonly bestStore: BestStore;
      /** The other choice: the section on the screen, or the store that a web service offers; some are no stores. */
      readonly store: string;
      readonly isFromService?: boolean;
      readonly certificate: PkiItem;
    }
  | { readonly about: 'password'; readonly path: string; readonly isWrong: boolean }
  /** Is to be trusted with all that it will issue; a web service may want that. */
  | { readonly about: 'root'; readonly certificate: PkiItem; readonly service?: string }
);

/** What the panel for choosing certificates was opened for. */
export interface CertificateChoice {
  /** Names the owner of the choice, who takes each tick over at once: "processSign", "mailAccount.3". */
  readonly typeOperation: string;
  readonly showPanel: boolean;
  readonly title: string;
  /** Categories of the store that are offered. */
  readonly typeCertificates: readonly string[];
  readonly selectedCerts: readonly PkiItem[];
  readonly searchString: string;
}

export interface CertificatesState {
  menuChoosed: CertificateSection;
  /** Certificates and revocation lists of all stores. */
  userCertsList: PkiItem[];
  /** What checks have found out about certificates that no store holds, such as those of contacts; by thumbprint. */
  verdictsElsewhere: Record<string, Pick<PkiItem, 'status' | 'reason'>>;
  /** Thumbprints of certificates for which nothing can be encrypted, wherever they lie, as far as they were checked. */
  notForEncryption: Record<string, true>;
  /** By section. */
  checkedCertsIds: Record<string, readonly string[]>;
  selectedCertId: Record<string, string>;
  settingsCertificatesPanel: CertificateChoice;
  /** The user has asked for the list anew. */
  isCertLoading: boolean;
  isCertificatesLoading: boolean;
  /**
   * When the main process noticed the last change of the stores or keys, whoever has changed them. What rests on certificates and was
   * found out before is looked at anew; so it is when hours have passed without a change.
   */
  storesChangedAt: number;

  containers: readonly KeyContainer[];
  isContainersLoading: boolean;
  /** By the full route of the tab that shows containers, as are the next two. */
  showPropertyContainerstsPage: Record<string, boolean>;
  idsOfSelectedContainers: Record<string, readonly string[]>;
  selectedContainerId: Record<string, string>;

  /** What the import of a file waits for. */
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
