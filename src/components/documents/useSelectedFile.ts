import { useLayoutEffect } from 'react';
import { documentsActions } from '../../store/documents/documentsSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { DocumentFileEntry } from '../../types/documents';
import { useTabRoute } from '../shell/tabPlace';

/**
 * The current row of the tab's list. While there is none, or when it has gone, its successor becomes it, or else the first
 * one.
 */
export function useSelectedFile(
  files: readonly DocumentFileEntry[],
  successorOf?: (id: string) => string | undefined,
): DocumentFileEntry | undefined {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const selectedId = useAppSelector(({ documents }) => documents.selectedDocumentId[fullRoute]);
  const selected = files.find(({ id }) => id === selectedId);
  const next = selected ? undefined : (selectedId && successorOf?.(selectedId)) || files[0]?.id;
  useLayoutEffect(() => {
    if (next) dispatch(documentsActions.changeSelectedDocumentId({ fullRoute, documentId: next }));
  }, [dispatch, fullRoute, next]);
  return selected;
}
