import type { ErrorMsg } from './errors';
import type { PkiItem } from './pkiItem';

/** What came of signing a few bytes with a certificate's private key. */
export interface KeyTestResult {
  readonly certificate: PkiItem;
  readonly success: boolean;
  /** The user closed the provider's prompt. */
  readonly cancel: boolean;
}

export interface CertificateExportParams {
  readonly certificate: PkiItem;
  /** "BASE-64" makes a PEM file, anything else a DER file. */
  readonly encodingType?: string;
  /** Writes a PKCS#12 file with the private key under `password`. */
  readonly exportPrivateKey?: boolean;
  readonly password?: string;
}

export interface CertificateImportParams {
  readonly path?: string;
  /**
   * A store, or the section on the screen: "MyAll" stands for MY, "CaAndRoot" for ROOT or CA. A section that is no
   * store takes the certificate into the store that fits it. Without any, a certificate is never imported, only a
   * store proposed.
   */
  readonly store?: string;
  /** Proposes the store that fits when the one asked for does not, instead of importing. */
  readonly getBestStore?: boolean;
  /** Of a PKCS#12 file; an empty text is a password too. */
  readonly password?: string;
  /** What the file held when the user was asked about it: something else is not imported. */
  readonly digest?: string;
}

export type BestStore = 'MY' | 'AddressBook' | 'ROOT' | 'CA';

/** What came of an import; the page's request gives nothing when the user has cancelled the choice of a file. */
export type CertificateImportResult = ImportedFile | StoreProposal | PasswordQuestion;

export interface ImportedFile {
  readonly success: true;
  readonly itemType: 'cer' | 'crl' | 'pfx';
  /** Subject of the certificate, or issuer of the revocation list. */
  readonly certificate?: string;
  readonly hash?: string;
  /** The PKCS#12 file held certificates alone: nothing has come to the personal ones. */
  readonly hasNoKey?: boolean;
  /** What else the file held: imported with it, each into the store that fits it. */
  readonly others?: readonly ImportedObject[];
  /** So many certificates and lists of the file could not be read. */
  readonly damaged?: number;
  /** The root for the user's own certificate: stored with it, but not trusted. */
  readonly root?: PkiItem;
}

export type ImportedObject = Required<Pick<ImportedFile, 'itemType' | 'certificate'>>;

interface ImportWithQuestion {
  readonly success: false;
  readonly path: string;
  /** Goes along with the answer. */
  readonly digest: string;
}

/** Nothing was imported: the certificate belongs into another store than the one asked for. */
export interface StoreProposal extends ImportWithQuestion {
  readonly bestStore: BestStore;
  readonly certificate: PkiItem;
}

/** Nothing was imported: the PKCS#12 file wants its password. */
export interface PasswordQuestion extends ImportWithQuestion {
  readonly bestStore?: undefined;
  /** A password was given, and the file does not open with it. */
  readonly isPasswordWrong: boolean;
}

export type KeyUsageName =
  | 'cRLSign'
  | 'dataEncipherment'
  | 'decipherOnly'
  | 'digitalSignature'
  | 'encipherOnly'
  | 'keyAgreement'
  | 'keyCertSign'
  | 'keyEncipherment'
  | 'nonRepudiation';

/** Server, client, code signing and e-mail: identifiers with "_" for each full stop. */
export type ExtendedKeyUsageName = `1_3_6_1_5_5_7_3_${1 | 2 | 3 | 4}`;

/** The key of a certificate request, and what its certificate is to be good for. */
export interface CertificateKeyParams extends Partial<Record<KeyUsageName | ExtendedKeyUsageName, boolean>> {
  readonly algorithm?: string;
  /** A new name is made up when there is none. */
  readonly containerName?: string;
  /** Whether the private key may be exported later. */
  readonly export?: boolean;
  /** How the applicant proved who he is: "0" to "3"; "4" is not stated. */
  readonly identificationKind?: string;
  readonly subjectAltName?: string;
  /** An object identifier, or the description of a class of signature tools. */
  readonly certificatePolicies?: string;
  readonly subjectSignTool?: string;
  readonly issuerSignTool_1?: string;
  readonly issuerSignTool_2?: string;
  readonly issuerSignTool_3?: string;
  readonly issuerSignTool_4?: string;
  /** End of the private key's use: local date and time without seconds. */
  readonly privateKeyUsagePeriod?: string;
}

export interface CertificateRequestParams {
  /**
   * The owner's name by attribute; "_" stands for each full stop of the identifier: "2_5_4_3" is the common name. Another
   * one of the same kind is "2_5_4_3.2".
   */
  readonly certificateRequests: Readonly<Record<string, string>>;
  readonly CRKeyParametres: CertificateKeyParams;
  /** Makes a certificate of one's own instead of a request to an authority. */
  readonly selfSigned?: boolean;
  /** A folder for a copy of the request file. */
  readonly CRSavePath?: string;
  /** Number of the tab that asks. */
  readonly callbackChannel?: string;
}

/** What came of a certificate request. */
export type CertificateRequestResult =
  | {
      /** The certificate that signs itself, or the short-lived one under which the store lists the request. */
      readonly cert: PkiItem;
      /** The request is there, but not in the user's own folder. */
      readonly errorMsgs?: ErrorMsg[];
      readonly isContainerTaken?: undefined;
    }
  | {
      readonly cert?: undefined;
      readonly errorMsgs: ErrorMsg[];
      /** There is a container of the name that the new key was to get. */
      readonly isContainerTaken: boolean;
    };

/** A key container of the provider, with the certificate that lies in it. */
export interface KeyContainer {
  readonly friendlyName: string;
  readonly id: string;
  /** The unique name: what operations on the container are called with. */
  readonly name: string;
  /** Where the container lies. */
  readonly reader: string;
  readonly certificate?: PkiItem;
}

/** Texts into records, or records into DER. */
export type ConversionType = 'x509toObject' | 'objectTox509';

export interface ConversionResult {
  readonly data: readonly (PkiItem | Uint8Array)[];
  readonly errorMsgs: ErrorMsg[];
}

/** How the screen of a certificate request asks for one field of the owner's name. */
export interface RequestNameField {
  /** Dotted object identifier. */
  readonly Oid: string;
  readonly Name: string;
  /** The most characters; templates of web services need not name any. */
  readonly Length?: number;
  readonly LocalizedName: string;
  readonly SettingsValues?: readonly string[];
  readonly DefaultValue?: string | null;
  readonly ProhibitAnyValue?: boolean;
  readonly ProhibitChange?: boolean;
  readonly ProhibitEmpty?: boolean;
}

export interface RequestExtensionSetting {
  readonly DefaultValue?: string;
  readonly ProhibitChange?: boolean;
}

export interface UsageEntry {
  /** A key usage by name, or an extended one by its dotted identifier. */
  readonly Name: string;
  readonly LocalizedName: string;
  readonly DefaultValue?: boolean;
  readonly ProhibitChange?: boolean;
}

/** What the screen of a certificate request offers. */
export interface CertificateRequestTemplate {
  readonly FriendlyName?: string;
  readonly Description?: string;
  readonly RDN: readonly RequestNameField[];
  readonly Extensions: {
    readonly KeyUsage?: readonly UsageEntry[];
    readonly ExtendedKeyUsage?: readonly UsageEntry[];
    readonly certificatePolicies?: RequestExtensionSetting & { readonly SettingsValues?: readonly string[] };
    readonly subjectAltName?: RequestExtensionSetting;
    readonly subjectSignTool?: RequestExtensionSetting;
    readonly issuerSignTool?: RequestExtensionSetting;
    readonly privateKeyUsagePeriod?: RequestExtensionSetting;
  };
  readonly MarkExportable?: boolean;
  /** Only a template of the user has one. */
  readonly UID?: string;
  /** Set for the templates that the program brings along. */
  readonly DefaultTemplate?: boolean;
}
