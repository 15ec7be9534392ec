import type { ServiceResult } from '../errors';
import type { SignatureFileInfo, SignerProps } from '../signatures';

/** What a page asks about signature files. */
export interface SignatureRequests {
  /** Neither list when the user has closed the dialog. */
  getSignProps(request: SignPropsRequest): ServiceResult<SignerProps[]>;
  /** Empty lists when the user has chosen no file. */
  getDetachedSignPropsForFile(request: DetachedSignPropsRequest): ServiceResult<SignatureFileInfo[]>;
}

export interface SignPropsRequest {
  /** The signature file. */
  readonly filepath: string;
  /** Lets the user show the document of a detached signature first. */
  readonly showDialog?: boolean;
  /** Waits for the authorities that have not answered an earlier check in time. */
  readonly isPatient?: boolean;
  /** Asks the authorities whatever is known already, and whether they were out of reach or not. */
  readonly isAsked?: boolean;
  /** The document of a detached signature, when an earlier check has found it. When it has gone, another one is looked for. */
  readonly document?: string;
  /** The user himself has chosen that document: nothing takes its place. */
  readonly isChosen?: boolean;
  /** What lies elsewhere and may be the document by its name: see `decryptedDocuments`. */
  readonly decrypted?: readonly string[];
  /** The user did not ask for this check: that the document is missing is not reported again. */
  readonly isTold?: boolean;
}

export interface DetachedSignPropsRequest {
  /** The signed document. */
  readonly filepath: string;
  /** Its signatures; the user chooses them when there is no list. */
  readonly signPaths?: readonly string[];
  /** Waits for the authorities that have not answered an earlier check in time. */
  readonly isPatient?: boolean;
}
