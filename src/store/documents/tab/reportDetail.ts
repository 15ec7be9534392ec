import type { RowSignProps } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import type { OCSPProps, TSPProps } from '../../../types/signatures';
import type { AppThunk } from '../../state';
import { documentsActions } from '../documentsSlice';
import type { DocumentsState } from '../documentsState';

/** The detail of the signature report that is shown instead of the report. */
export type ReportDetail =
  | { readonly kind: 'signature'; readonly signature: RowSignProps }
  | { readonly kind: 'stamps'; readonly stamps: readonly TSPProps[] }
  | { readonly kind: 'responder'; readonly response: Partial<OCSPProps> }
  | { readonly kind: 'certificate'; readonly certificate: PkiItem; readonly chain: readonly PkiItem[] };

/** What is open in the report of one tab, as stored in the state. */
export interface OpenedEntries {
  readonly signature?: RowSignProps;
  readonly certificateId?: string;
  readonly response?: Partial<OCSPProps>;
  readonly stampKind?: number;
}

export const openedEntries = (state: DocumentsState, route: string): OpenedEntries => ({
  signature: state.certInformation[route],
  certificateId: state.tabs[route],
  response: state.ocsp[route],
  stampKind: state.timeStamp[route],
});

/** Finds the opened signature in the results of the last check, because the verdict in `opened` may be out of date. */
const current = (signers: readonly RowSignProps[], opened: RowSignProps): RowSignProps | undefined =>
  signers.find(
    ({ signerIndex, serialNumber }) =>
      signerIndex === opened.signerIndex && serialNumber === opened.serialNumber,
  );

/** Returns undefined if the report itself is shown, or if a new check no longer has the opened detail. */
export function findDetail(
  signers: readonly RowSignProps[],
  { signature: opened, certificateId, response, stampKind }: OpenedEntries,
): ReportDetail | undefined {
  const signature = opened && current(signers, opened);
  if (opened && !signature) return undefined;
  const looked = signature ? [signature] : signers;
  if (stampKind !== undefined) {
    const stamps = looked
      .map(({ timestamps = [] }) => timestamps.filter(({ Type }) => Type === stampKind))
      .find(({ length }) => length > 0);
    return stamps && { kind: 'stamps', stamps };
  }
  if (certificateId !== undefined) {
    const chains = [response?.certificates ?? [], ...looked.map(({ certs = [] }) => certs)];
    const chain = chains.find((members) => members.some(({ id }) => id === certificateId));
    const certificate = chain?.find(({ id }) => id === certificateId);
    return chain && certificate && { kind: 'certificate', certificate, chain };
  }
  if (response) return { kind: 'responder', response };
  return signature && { kind: 'signature', signature };
}

/**
 * Goes back one level in the signature report: from a detail, such as a certificate, to its signature, and from there to the list
 * of signatures. A single signature is shown in the report itself, so its details lead straight back there.
 */
export const stepBack =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    const { openCertificate, timeStamp, ocsp, tabs } = getState().documents;
    const { deleteTimeStamp, deleteData, deleteOcsp, closeReportDetails } = documentsActions;
    if (!openCertificate[route]) dispatch(closeReportDetails(route));
    else if (timeStamp[route] !== undefined) dispatch(deleteTimeStamp(route));
    else if (tabs[route] !== undefined) dispatch(deleteData(route));
    else if (ocsp[route]) dispatch(deleteOcsp(route));
    else dispatch(closeReportDetails(route));
  };
