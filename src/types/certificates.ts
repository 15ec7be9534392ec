import type { ErrorMsg } from './errors';
import type { PkiItem } from './pkiItem';

/** Result of a test signature with a certificate's private key. */
export interface KeyTestResult {
  readonly certificate: PkiItem;
  readonly success: boolean;
  /** The user cancelled the crypto provider's prompt. */
  readonly cancel: boolean;
}

export interface CertificateExportParams {
  readonly certificate: PkiItem;
  /** "BASE-64" makes a PEM file, anything else a DER file. */
  readonly encodingType?: string;
  /** Writes a PKCS#12 file that includes the private key, encrypted with `password`. */
  readonly exportPrivateKey?: boolean;
  readonly password?: string;
}

export interface CertificateImportParams {
  readonly path?: string;
  /**
   * Target store, or a section of the certificates screen: "MyAll" stands for MY, "CaAndRoot" for ROOT or CA. With any other
   * section, the certificate goes to the store that suits it. If undefined, a certificate file is not imported, and a
   * `StoreProposal` is returned. Ignored for PKCS#12 files and CRLs.
   */
  readonly store?: string;
  /** If `store` does not suit the certificate, returns a `StoreProposal` instead of importing. */
  readonly getBestStore?: boolean;
  /** Password of a PKCS#12 file, which may be an empty string. If undefined, a `PasswordQuestion` is returned. */
  readonly password?: string;
  /**
   * The `digest` of the `StoreProposal` or `PasswordQuestion` that the user has answered. If the file has changed since, the
   * import fails.
   */
  readonly digest?: string;
}

export type CertificateStoreName = 'MY' | 'AddressBook' | 'ROOT' | 'CA';

/** The import either succeeded or needs an answer from the user first. */
export type CertificateImportResult = ImportedFile | StoreProposal | PasswordQuestion;

export interface ImportedFile {
  readonly success: true;
  readonly itemType: 'cer' | 'crl' | 'pfx';
  /** Subject of the certificate, or issuer of the revocation list. */
  readonly certificate?: string;
  readonly hash?: string;
  /** The PKCS#12 file contained certificates, but no private key. */
  readonly hasNoKey?: boolean;
  /** Other certificates and CRLs from the same file, each imported into the store that suits it. */
  readonly others?: readonly ImportedObject[];
  /** Number of certificates and CRLs in the file that could not be read. */
  readonly damaged?: number;
  /**
   * Root certificate for the user's own certificate, from the same file. It is stored, but not trusted before the user agrees.
   */
  readonly root?: PkiItem;
}

export type ImportedObject = Required<Pick<ImportedFile, 'itemType' | 'certificate'>>;

interface ImportWithQuestion {
  readonly success: false;
  readonly path: string;
  /** SHA-256 of the file, in hex. The next import request repeats it, so that a changed file is not imported. */
  readonly digest: string;
}

/** Nothing was imported, because the certificate does not suit the requested store. */
export interface StoreProposal extends ImportWithQuestion {
  readonly bestStore: CertificateStoreName;
  readonly certificate: PkiItem;
}

/** Nothing was imported, because the PKCS#12 file needs a password. */
export interface PasswordQuestion extends ImportWithQuestion {
  readonly bestStore?: undefined;
  /** False if no password was given yet. */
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

/** OIDs for server, client, code signing and e-mail, with "_" in place of each dot. */
export type ExtendedKeyUsageName = `1_3_6_1_5_5_7_3_${1 | 2 | 3 | 4}`;

/** Key, key usages and extensions of a certificate request. */
export interface CertificateKeyParams extends Partial<Record<KeyUsageName | ExtendedKeyUsageName, boolean>> {
  readonly algorithm?: string;
  /** Name of the new key container. If empty, a UUID is used. */
  readonly containerName?: string;
  /** Whether the private key may be exported later. */
  readonly export?: boolean;
  /** How the applicant's identity was verified: a code from "0" to "3", or "4" if not stated. */
  readonly identificationKind?: string;
  readonly subjectAltName?: string;
  /** An OID, or a `description` from `OidsData`. */
  readonly certificatePolicies?: string;
  readonly subjectSignTool?: string;
  readonly issuerSignTool_1?: string;
  readonly issuerSignTool_2?: string;
  readonly issuerSignTool_3?: string;
  readonly issuerSignTool_4?: string;
  /** End of the private key's validity, in local time: "2027-01-31T12:00". */
  readonly privateKeyUsagePeriod?: string;
}

export interface CertificateRequestParams {
  /**
   * Subject name, by OID with "_" in place of each dot: "2_5_4_3" is the common name. If an attribute is repeated, the second key
   * is "2_5_4_3.2".
   */
  readonly certificateRequests: Readonly<Record<string, string>>;
  readonly CRKeyParametres: CertificateKeyParams;
  /** Creates a self-signed certificate instead of a request to a CA. */
  readonly selfSigned?: boolean;
  /** Folder for an additional copy of the request file. */
  readonly CRSavePath?: string;
  /** Not used. */
  readonly callbackChannel?: string;
}

export type CertificateRequestResult =
  | {
      /** The self-signed certificate, or the short-lived placeholder certificate that represents the request in the store. */
      readonly cert: PkiItem;
      /** The request was created, but could not be copied to `CRSavePath`. */
      readonly errorMsgs?: ErrorMsg[];
      readonly isContainerTaken?: undefined;
    }
  | {
      readonly cert?: undefined;
      readonly errorMsgs: ErrorMsg[];
      /** A key container with the requested name already exists. */
      readonly isContainerTaken: boolean;
    };

/** A key container of the crypto provider, with the certificate stored in it. */
export interface KeyContainer {
  readonly friendlyName: string;
  readonly id: string;
  /** Unique name, used to identify the container in requests. */
  readonly name: string;
  /** Storage location of the container, as shown to the user. */
  readonly reader: string;
  readonly certificate?: PkiItem;
}

/** Certificate text to `PkiItem`, or `PkiItem` to DER. */
export type ConversionType = 'x509toObject' | 'objectTox509';

export interface ConversionResult {
  readonly data: readonly (PkiItem | Uint8Array)[];
  readonly errorMsgs: ErrorMsg[];
}

/** A field for one attribute of the subject name, on the screen for certificate requests. */
export interface RequestNameField {
  readonly Oid: string;
  readonly Name: string;
  /** Maximum number of characters. Templates of web services may omit it. */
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
  /** Name of a key usage, or OID of an extended key usage. */
  readonly Name: string;
  readonly LocalizedName: string;
  readonly DefaultValue?: boolean;
  readonly ProhibitChange?: boolean;
}

/** The fields and default values that the screen for certificate requests shows. */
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
  /** Only templates that the user has added have a UID. */
  readonly UID?: string;
  /** True for the templates built into the program. */
  readonly DefaultTemplate?: boolean;
}
