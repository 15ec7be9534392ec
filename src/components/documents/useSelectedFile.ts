import { useLayoutEffect } from 'react';
import { documentsActions } from '../../store/documents/documentsSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { DocumentFileEntry } from '../../types/documents';
import { useTabRoute } from '../shell/tabPlace';

/** The current row of the tab's list. While there is none, or when it has gone, the first one becomes it. */
export function useSelectedFile(files: readonly DocumentFileEntry[]): DocumentFileEntry | undefined {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const selectedId = useAppSelector(({ documents }) => documents.selectedDocumentId[fullRoute]);
  const selected = files.find(({ id }) => id === selectedId);
  const firstId = files[0]?.id;
  const isMissing = selected === undefined;
  useLayoutEffect(() => {
    if (isMissing && firstId) {
      dispatch(documentsActions.changeSelectedDocumentId({ fullRoute, documentId: firstId }));
    }
  }, [dispatch, fullRoute, isMissing, firstId]);
  return selected;
}
