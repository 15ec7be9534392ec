import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { documentsActions } from '../../store/documents/documentsSlice';
import { nearestRemainingRow } from '../../store/documents/nearestRemainingRow';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { DocumentFileEntry } from '../../types/documents';
import { useTabRoute } from '../shell/tabPlace';

interface Shown {
  readonly files: readonly DocumentFileEntry[];
  readonly id: string;
}

/** Returns the row nearest to a removed one, so that the user can remove rows one after another. */
function neighbourOf({ files: before, id: gone }: Shown, files: Shown['files']): string | undefined {
  const left = new Set(files.map(({ id }) => id));
  if (left.has(gone)) return undefined;
  return nearestRemainingRow(
    before.map(({ id }) => id),
    gone,
    (id) => left.has(id),
  );
}

/**
 * Returns the selected row. If that row has disappeared, selects the one that `successorOf` returns, else its nearest neighbour,
 * else the first row.
 */
export function useSelectedFile(
  files: readonly DocumentFileEntry[],
  successorOf?: (id: string) => string | undefined,
): DocumentFileEntry | undefined {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const selectedId = useAppSelector(({ documents }) => documents.selectedDocumentId[fullRoute]);
  const selected = files.find(({ id }) => id === selectedId);
  const last = useRef<Shown>(undefined);
  const selectNext = useEffectEvent(() => {
    const successor = selectedId && successorOf?.(selectedId);
    const neighbour = last.current && neighbourOf(last.current, files);
    const documentId = successor || neighbour || files[0]?.id;
    if (documentId) dispatch(documentsActions.changeSelectedDocumentId({ fullRoute, documentId }));
  });
  useLayoutEffect(() => {
    if (selected) last.current = { files, id: selected.id };
    else selectNext();
  }, [selected, selectedId, files]);
  return selected;
}
