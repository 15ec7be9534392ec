import type { ServiceResult } from '../errors';
import type { SignatureFileInfo, SignerProps } from '../signatures';

export interface SignatureRequests {
  /** Checks the signatures in a file. If the user cancels the file dialog, `data` and `errorMsgs` are undefined. */
  getSignProps(request: SignPropsRequest): ServiceResult<SignerProps[]>;
  /** Checks detached signatures of a document. If the user cancels the file dialog, both lists of the result are empty. */
  getDetachedSignPropsForFile(request: DetachedSignPropsRequest): ServiceResult<SignatureFileInfo[]>;
}

export interface SignPropsRequest {
  /** Path of the signature file. */
  readonly filepath: string;
  /** First asks the user to choose the document of a detached signature. */
  readonly showDialog?: boolean;
  /** Waits for CAs that did not answer an earlier check in time. */
  readonly isPatient?: boolean;
  /** Requests revocation data again, even if it is cached or the last request has just failed. */
  readonly isAsked?: boolean;
  /** Path of the signed document, if an earlier check has found it. If it no longer exists, it is searched for again. */
  readonly document?: string;
  /** The user has chosen `document`, so no other document is tried. */
  readonly isChosen?: boolean;
  /**
   * Paths of decrypted files that may be the document, judging by their names. Each encrypted file is decrypted into a folder of
   * its own, so the document is not beside its signature.
   */
  readonly decrypted?: readonly string[];
  /** Suppresses the notice about a missing document, because the user has already seen it. */
  readonly isTold?: boolean;
}

export interface DetachedSignPropsRequest {
  /** Path of the signed document. */
  readonly filepath: string;
  /** Paths of its signature files. If undefined, the user is asked to choose them. */
  readonly signPaths?: readonly string[];
  /** Waits for CAs that did not answer an earlier check in time. */
  readonly isPatient?: boolean;
}
