import type { FileFacts, FileInfo, DateOrIso } from './fileInfo';
import type { PkiItem } from './pkiItem';

/** One time stamp of a signer. */
export interface TSPProps {
  /**
   * What the time stamp covers, as a `StampType`: 1 the content, 2 the signature, 4 the revocation data as well, 8 everything.
   */
  readonly Type: number;
  readonly Time: DateOrIso;
  /** The time stamp is valid and belongs to this signature. */
  readonly StampIsValid: boolean;
  /** Why the time stamp is invalid, as a sentence for the user. */
  readonly reason?: string;
  readonly TsaName: string;
  readonly TSACertificate?: PkiItem;
  /** The certificate of the time stamp service was valid when the time stamp was made. */
  readonly TSACertIsValid: boolean;
  /** Lower-case hexadecimal digits. */
  readonly SerialNumber: string;
  readonly PolicyID: string;
  /** Lower-case hexadecimal digits, because the page receives JSON. */
  readonly DataHash: string;
  readonly DataHashAlgOID: string;
  /** In seconds. */
  readonly Accuracy: number;
  readonly HasNonce: boolean;
  readonly Ordering: boolean;
}

/** The OCSP response that is stored in a signature. Times of type string have the format of `Date.toString()`. */
export interface OCSPProps {
  /** Certificate of the OCSP responder. If it is not found, this and the next three properties are undefined. */
  readonly cert?: PkiItem;
  readonly certificates?: readonly PkiItem[];
  readonly certStatus?: boolean;
  readonly OCSPUrls?: readonly string[];
  /** The signature of the response is valid. */
  readonly signStatus: boolean;
  /** The response is valid, and says that the signer's certificate is not revoked. */
  readonly SRStatus: boolean;
  readonly nextUpdate: string;
  readonly producedAt: string;
  readonly thisUpdate: string;
  readonly respNumber: number;
  /** A `CPRespStatus`: 0 means success. */
  readonly respStatus: number;
  /** A `CPCrlReason`. */
  readonly revReason: number;
  readonly revTime: DateOrIso;
  readonly signatureAlgorithmOid: string;
}

/** Result of checking one signer of a file. The signature can only be trusted if `isValid` is true. */
export interface SignerProps {
  readonly signerIndex?: number;
  readonly isCades?: boolean;
  /** A `CadesType`. Any other number means CAdES-BES. */
  readonly cadesType?: number;
  readonly issuerName?: string;
  readonly serialNumber?: string;
  readonly signatureAlgorithm?: string;
  readonly signatureDigestAlgorithm?: string;
  readonly signingTime?: DateOrIso;
  /** Certificate chain of the signer: the signer's own certificate first, the root last. */
  readonly certs?: readonly PkiItem[];
  /** An empty object if the signature contains no OCSP response. */
  readonly ocsp?: Partial<OCSPProps>;
  readonly timestamps?: readonly TSPProps[];
  /**
   * A time stamp proves that the signature existed at this time. The certificate is checked as of this time, and may have expired
   * since.
   */
  readonly provenTime?: DateOrIso;
  readonly isCertChainValid?: boolean;
  readonly isDetached?: boolean;
  /** Signature and certificate chain are valid. Undefined if the document of a detached signature was not found. */
  readonly isValid?: boolean;
  /** The signature matches the document and the signer's key, whatever the certificate is worth. */
  readonly isValidSign?: boolean;
  /** The signature uses an unknown algorithm, so `isValidSign` is false although the signature may be valid. */
  readonly isAlgorithmUnknown?: boolean;
  /** A CA has not answered yet whether a certificate is revoked, so the verdict may still change. */
  readonly isPreliminary?: boolean;
  /** Why the signature cannot be trusted, as a sentence for the user. Never stored or sent to web services. */
  readonly reason?: string;
  /** Milliseconds since the epoch. */
  readonly verifyingTime?: number;
  /**
   * State of the signature file and of its document before the check read them. If one has changed since, the verdict is
   * outdated. Never stored or sent to web services.
   */
  readonly checkedFiles?: readonly FileFacts[];
  /** Digest of the signed document, in hex. Only set if `isValidSign` is true; never stored or sent to web services. */
  readonly contentDigest?: string;
  /** Path of the document that a detached signature belongs to. */
  readonly originalFile?: string;

  /** "XMLDsig" for XML signatures, otherwise undefined. */
  readonly signFormat?: string;
  /**
   * The signature could not be checked, for example because the signer's certificate is missing, or because the signature belongs
   * to another document. It may be valid.
   */
  readonly isOtherParams?: boolean;
  /** An XML signature that covers only a part of the document, so `isValid` is always false. */
  readonly isPartial?: boolean;
  /** The file contains no signature. All other properties are undefined then. */
  readonly isNotSigned?: boolean;
}

export interface SignatureFileInfo extends FileInfo {
  readonly signProps: readonly SignerProps[];
}
