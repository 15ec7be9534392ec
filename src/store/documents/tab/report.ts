import type { RowSignProps } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import type { OCSPProps } from '../../../types/signatures';
import type { DocumentsState } from '../documentsState';

/**
 * Reducers for the signature report of a file. Details are opened one inside another, such as a certificate inside a signature.
 * Each one is stored in a field of its own.
 */

interface Opened<T> {
  readonly fullRoute: string;
  readonly info: T;
}

export const addCertInfo = (state: DocumentsState, { fullRoute, info }: Opened<RowSignProps>): void => {
  state.certInformation[fullRoute] = info;
};
export const deleteCertInfo = (state: DocumentsState, fullRoute: string): void => {
  delete state.certInformation[fullRoute];
};

export const addCurrentCert = (state: DocumentsState, { currentCert }: { currentCert: PkiItem }): void => {
  state.currentCert = currentCert;
};

export const addOpenCertificate = (state: DocumentsState, { fullRoute, info }: Opened<boolean>): void => {
  state.openCertificate[fullRoute] = info;
};
export const deleteOpenCertificate = (state: DocumentsState, fullRoute: string): void => {
  delete state.openCertificate[fullRoute];
};

/** Shows a certificate of the chain. `info` is its id. */
export const addData = (state: DocumentsState, { fullRoute, info }: Opened<string>): void => {
  state.tabs[fullRoute] = info;
};
export const deleteData = (state: DocumentsState, fullRoute: string): void => {
  delete state.tabs[fullRoute];
};

export const addOcsp = (state: DocumentsState, { fullRoute, info }: Opened<Partial<OCSPProps>>): void => {
  state.ocsp[fullRoute] = info;
};
export const deleteOcsp = (state: DocumentsState, fullRoute: string): void => {
  delete state.ocsp[fullRoute];
};

/** Shows the time stamps of one kind. `stampId` is a `StampType` number. */
export const addTimeStamp = (
  state: DocumentsState,
  { fullRoute, stampId }: { fullRoute: string; stampId: number },
): void => {
  state.timeStamp[fullRoute] = stampId;
};
export const deleteTimeStamp = (state: DocumentsState, fullRoute: string): void => {
  delete state.timeStamp[fullRoute];
};

/** Closes all details, so that the report itself is shown. */
export function closeReportDetails(state: DocumentsState, fullRoute: string): void {
  for (const opened of [
    state.certInformation,
    state.openCertificate,
    state.tabs,
    state.ocsp,
    state.timeStamp,
  ]) {
    delete opened[fullRoute];
  }
}
