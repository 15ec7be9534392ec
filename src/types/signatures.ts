import type { FileFacts, FileInfo, Moment } from './fileInfo';
import type { PkiItem } from './pkiItem';

/** One time stamp of a signer. */
export interface TSPProps {
  /** What it stamps, as a `StampType` number: 1 the content, 2 the signature, 4 the evidence, 8 everything. */
  readonly Type: number;
  readonly Time: Moment;
  /** The stamp verifies, and it was made for this very signature. */
  readonly StampIsValid: boolean;
  /** Why it is not valid, in one sentence for the user. */
  readonly reason?: string;
  readonly TsaName: string;
  readonly TSACertificate?: PkiItem;
  /** The service's certificate was good for time stamps at the stamp's time. */
  readonly TSACertIsValid: boolean;
  /** Lower-case hexadecimal digits. */
  readonly SerialNumber: string;
  readonly PolicyID: string;
  /** Lower-case hexadecimal digits: records reach the page as JSON. */
  readonly DataHash: string;
  readonly DataHashAlgOID: string;
  /** Seconds. */
  readonly Accuracy: number;
  readonly HasNonce: boolean;
  readonly Ordering: boolean;
}

/** The OCSP response that a signer carries. Times given as text are local date-times in the long English form. */
export interface OCSPProps {
  /** The responder's certificate; absent, like the three fields after it, when it is not found. */
  readonly cert?: PkiItem;
  readonly certificates?: readonly PkiItem[];
  readonly certStatus?: boolean;
  readonly OCSPUrls?: readonly string[];
  /** The response is genuine. */
  readonly signStatus: boolean;
  /** It says that the signer's certificate is good. */
  readonly SRStatus: boolean;
  readonly nextUpdate: string;
  readonly producedAt: string;
  readonly thisUpdate: string;
  readonly respNumber: number;
  /** `CPRespStatus`: 0 is successful. */
  readonly respStatus: number;
  /** `CPCrlReason`. */
  readonly revReason: number;
  readonly revTime: Moment;
  readonly signatureAlgorithmOid: string;
}

/** What a check found out about one signer of a file. Only `isValid` true means that the signature can be relied on. */
export interface SignerProps {
  readonly signerIndex?: number;
  readonly isCades?: boolean;
  /** `CadesType`; any other number stands for CAdES-BES. */
  readonly cadesType?: number;
  readonly issuerName?: string;
  readonly serialNumber?: string;
  readonly signatureAlgorithm?: string;
  readonly signatureDigestAlgorithm?: string;
  readonly signingTime?: Moment;
  /** The chain of the one certificate whose key was tried: it comes first, its root last. */
  readonly certs?: readonly PkiItem[];
  /** An empty record for signers that carry no response. */
  readonly ocsp?: Partial<OCSPProps>;
  readonly timestamps?: readonly TSPProps[];
  /** The signer's certificate is judged as of this moment, which a time stamp proves; it may have expired since. */
  readonly provenTime?: Moment;
  readonly isCertChainValid?: boolean;
  readonly isDetached?: boolean;
  /** Signature and chain are valid; absent when the document of a detached signature was not at hand. */
  readonly isValid?: boolean;
  /** The signature alone: made with this certificate's key, over this document. */
  readonly isValidSign?: boolean;
  /** Nobody can say whether the signature alone holds, so that `isValidSign` false means nothing. */
  readonly isAlgorithmUnknown?: boolean;
  /** An authority has not said yet whether a certificate is revoked: the final verdict may be another one. */
  readonly isPreliminary?: boolean;
  /** Why the signature cannot be relied on, in one sentence for the user: shown only, never stored or sent. */
  readonly reason?: string;
  /** Milliseconds since the epoch. */
  readonly verifyingTime?: number;
  /**
   * The signature's file and the document of a detached one, as they were before the check read them: when one of them differs,
   * the verdict speaks of another file. Neither stored nor sent.
   */
  readonly checkedFiles?: readonly FileFacts[];
  /** Hexadecimal digits that name the document under a signature that holds; neither stored nor sent. */
  readonly contentDigest?: string;
  /** The signed document of a detached signature. */
  readonly originalFile?: string;

  /** "XMLDsig" on the record of an XML signature. */
  readonly signFormat?: string;
  /** No known certificate stands for the signature, or its check has failed: nobody can say whether it holds. */
  readonly isOtherParams?: boolean;
  /** An XML signature over only a part of its document: whole as it is, it never counts as valid. */
  readonly isPartial?: boolean;
  /** The file holds no signature; no other field is there then. */
  readonly isNotSigned?: boolean;
}

/** A signature file with what its check found out. */
export interface SignatureFileInfo extends FileInfo {
  readonly signProps: readonly SignerProps[];
}
