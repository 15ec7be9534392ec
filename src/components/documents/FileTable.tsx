import { type ReactNode, useCallback, useEffect, useEffectEvent } from 'react';
import { ONE_MINUTE } from '../../constants/time';
import { checkChangedOutside, isAnyOutdated } from '../../store/documents/checkSignatures';
import { documentsActions } from '../../store/documents/documentsSlice';
import { openDocument } from '../../store/documents/openDocument';
import { refreshFileFacts } from '../../store/documents/refreshFileFacts';
import { noteOnScreen } from '../../store/documents/rowsOnScreen';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { routeFamily } from '../../store/user/routes';
import { userActions } from '../../store/user/userSlice';
import type { DocumentFileEntry } from '../../types/documents';
import type { Column } from '../common/table/column';
import { DataTable, type DataTableProps } from '../common/table/DataTable';
import type { Heading } from '../common/table/rows';
import { useTabRoute } from '../shell/tabPlace';

interface FileTableProps<File extends DocumentFileEntry> extends Pick<
  DataTableProps<File>,
  'name' | 'label' | 'sort' | 'onSort' | 'tree' | 'isLoading' | 'ticked' | 'onTick'
> {
  /** Must be the same array in each render, or else all rows are rendered again. */
  readonly columns: readonly Column<File>[];
  readonly files: readonly (File | Heading)[];
  /** Also contains folded files and those hidden by a search, so that they are kept up to date too. */
  readonly allFiles?: readonly DocumentFileEntry[];
  readonly empty: ReactNode;
}

const idOf = ({ id }: DocumentFileEntry): string => id;

/** List of files. Sorting, selection and, by default, ticks are stored for each tab. A double click opens a file. */
export function FileTable<File extends DocumentFileEntry>({
  files,
  allFiles,
  ...props
}: FileTableProps<File>) {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const sort = useAppSelector(({ user }) => user.sortParams[fullRoute]);
  const selectedId = useAppSelector(({ documents }) => documents.selectedDocumentId[fullRoute]);
  const ticked = useAppSelector(({ documents }) => documents.idsOfCheckedDocuments[fullRoute]);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);

  const storesChangedAt = useAppSelector(({ certificate }) => certificate.storesChangedAt);

  // Checks the files again, because other programs may have changed them, and changed certificate stores may change verdicts.
  const look = useEffectEvent((isWanted: typeof isAnyOutdated = () => () => true) => {
    const listed = allFiles ?? files.filter((row): row is File => 'path' in row);
    if (!dispatch(isWanted(fullRoute, listed))) return;
    void dispatch(checkChangedOutside(fullRoute, listed, { isRoutine: true }));
    // The documents screen reads its whole folder again anyway.
    if (routeFamily(fullRoute) !== 'documents') void dispatch(refreshFileFacts(fullRoute, listed));
  });
  useEffect(() => {
    const onFocus = () => look();
    onFocus();
    window.addEventListener('focus', onFocus);
    const timer = setInterval(() => look(isAnyOutdated), ONE_MINUTE);
    return () => {
      window.removeEventListener('focus', onFocus);
      clearInterval(timer);
    };
  }, [storesChangedAt]);

  const onView = useCallback(
    (first: number, last: number) =>
      noteOnScreen(
        fullRoute,
        files.slice(first, last + 1).flatMap((row) => ('path' in row ? row.id : [])),
      ),
    [fullRoute, files],
  );

  return (
    <DataTable
      rows={files}
      onView={onView}
      idOf={idOf}
      sort={sort}
      onSort={(data) => dispatch(userActions.changeSortParams({ index: fullRoute, data }))}
      selectedId={selectedId || undefined}
      onSelect={({ id }) =>
        dispatch(documentsActions.changeSelectedDocumentId({ fullRoute, documentId: id }))
      }
      onOpen={(file) => dispatch(openDocument(fullRoute, file))}
      ticked={ticked}
      onTick={(fileId) => dispatch(documentsActions.addToListOfCheckedDocuments({ fullRoute, fileId }))}
      isBesidePanel={isPanelShown}
      {...props}
    />
  );
}
