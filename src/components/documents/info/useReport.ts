import { useMemo } from 'react';
import { shallowEqual } from 'react-redux';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { findDetail, openedEntries, type ReportDetail } from '../../../store/documents/tab/reportDetail';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { RowSignProps } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import type { OCSPProps } from '../../../types/signatures';
import { useTabRoute } from '../../shell/tabPlace';

const NONE: readonly RowSignProps[] = [];

/** Returns the detail that is open in the report of this tab, if any. */
export function useReportDetail(signers: readonly RowSignProps[] = NONE): ReportDetail | undefined {
  const route = useTabRoute();
  const entries = useAppSelector(({ documents }) => openedEntries(documents, route), shallowEqual);
  return useMemo(() => findDetail(signers, entries), [signers, entries]);
}

/** Returns functions that show a detail instead of the report. */
export function useOpenDetail() {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  return {
    /** Shows one of several signatures. The back button returns to their list. */
    openSignature(info: RowSignProps): void {
      dispatch(documentsActions.addCertInfo({ fullRoute, info }));
      dispatch(documentsActions.addOpenCertificate({ fullRoute, info: true }));
    },
    openCertificate: ({ id = '' }: PkiItem) =>
      void dispatch(documentsActions.addData({ fullRoute, info: id })),
    openResponder: (info: Partial<OCSPProps>) => void dispatch(documentsActions.addOcsp({ fullRoute, info })),
    openStamps: (stampId: number) => void dispatch(documentsActions.addTimeStamp({ fullRoute, stampId })),
  };
}
