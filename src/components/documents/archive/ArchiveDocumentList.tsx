/*
 * Shows a toolbar, a table of files and, if switched on, a details panel for either the Archive or
 * the mail attachments. `departmentToDisplay` decides which, and the columns, files and reload
 * function follow from it. Reloading updates the store, from which selectors derive the rows, and
 * the table and the toolbar share the ticks kept there. Dropped files go to the Archive in both
 * cases.
 */
import { styled } from '@mui/material/styles';
import { useEffect } from 'react';
import { shortTime } from '../../../shared/text/dates';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { copyToArchive, reloadLocalDocuments } from '../../../store/documents/archive';
import { reloadAttachedDocuments } from '../../../store/documents/attachments';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectArchiveDocuments, selectArchiveSort } from '../../../store/documents/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { SideBySide, Stacked } from '../../common/layout';
import type { FieldColumn } from '../../common/table/column';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { changeTimeColumn, NAME_COLUMN, SIZE_COLUMN } from '../fileColumns';
import { FileDropArea } from '../FileDropArea';
import { FileTable } from '../FileTable';
import { DocumentInfoPanel } from '../info/DocumentInfoPanel';
import { useSelectedFile } from '../useSelectedFile';
import { ArchiveToolbar } from './ArchiveToolbar';

/**
 * The table is narrower beside the details panel, so the size is marked as not belonging there.
 */
const SIZE_ALONE = { ...SIZE_COLUMN, besidePanel: false } as const;

/**
 * Cuts long subjects after two lines. The line clamp takes effect only together with this
 * `display`, the box orientation and the hidden overflow, and without wrapping there would be no
 * second line.
 */
const Subject = styled('span')({
  display: '-webkit-box',
  WebkitLineClamp: 2,
  WebkitBoxOrient: 'vertical',
  overflow: 'hidden',
  whiteSpace: 'normal',
});

/**
 * Both column lists are constants outside the component, since `FileTable` needs the same array in
 * each render.
 */
const ARCHIVE: readonly FieldColumn<DocumentFileEntry>[] = [
  NAME_COLUMN,
  SIZE_ALONE,
  changeTimeColumn('ctime'),
];

const ATTACHMENTS: readonly FieldColumn<DocumentFileEntry>[] = [
  NAME_COLUMN,
  SIZE_ALONE,
  {
    id: 'Subject',
    title: 'Тема',
    share: 0.6,
    minWidth: 160,
    isQuiet: true,
    // The default covers files without a subject.
    cell: ({ Subject: text = '' }) => <Subject>{showDirectionMarks(text)}</Subject>,
    besidePanel: false,
  },
  {
    id: 'birthtime',
    title: 'Получен',
    share: 0,
    minWidth: 170,
    isQuiet: true,
    cell: ({ birthtime }) => shortTime(birthtime),
  },
];

/** List of the documents in the Archive, or of the attachments of all letters. Dropped files are copied to the Archive. */
export function ArchiveDocumentList() {
  const dispatch = useAppDispatch();
  const shown = useAppSelector(selectArchiveDocuments);
  const sort = useAppSelector(selectArchiveSort);
  const areAttachments = useAppSelector(({ documents }) => documents.departmentToDisplay === 'attachments');
  // The whole list from the store, as opposed to the rows in `shown.docs`. `FileTable` uses it
  // when it checks files for changes.
  const allFiles = useAppSelector(({ documents }) =>
    areAttachments ? documents.attachedDocuments : documents.localDocuments,
  );
  const isLoading = useAppSelector(({ documents }) => documents.isDocumentsLoading);
  // These ticks have their own field in the store. They replace the ticks that `FileTable` reads
  // for the tab, because it spreads the props it gets after its own.
  const ticked = useAppSelector(({ documents }) => documents.idsOfSelectedLocalDocuments);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  // If a search hides the selected row, the first result is selected.
  const selected = useSelectedFile(shown.docs, () => shown.ids[0]);

  // Other programs may change the folder, so it is read again whenever the window gets the focus.
  useEffect(() => {
    // The effect depends on `areAttachments`, so switching lists reads the other one at once, and
    // the cleanup removes the listener that would still reload the previous one.
    const reload = () =>
      void dispatch(areAttachments ? reloadAttachedDocuments() : reloadLocalDocuments({ isUnasked: true }));
    reload();
    window.addEventListener('focus', reload);
    return () => window.removeEventListener('focus', reload);
  }, [dispatch, areAttachments]);

  // The table has a different `key` for each list, so React creates it anew on a switch and state
  // inside it, such as a scroll position, is not carried over.
  return (
    <Stacked>
      <ArchiveToolbar shown={shown} selected={selected} />
      <FileDropArea onFiles={(files) => dispatch(copyToArchive(files.map(({ path }) => ({ path }))))}>
        <SideBySide>
          <FileTable
            key={areAttachments ? 'attachments' : 'archive'}
            name={areAttachments ? 'attachments' : 'archive'}
            label={areAttachments ? 'Почтовые вложения' : 'Архив'}
            columns={areAttachments ? ATTACHMENTS : ARCHIVE}
            files={shown.docs}
            allFiles={allFiles}
            sort={sort}
            ticked={ticked}
            onTick={(ids) => dispatch(documentsActions.addToListOfSelectedLocalDocuments(ids))}
            isLoading={isLoading}
            empty={<EmptyTabPlaceholder tab="documents" />}
          />
          {isPanelShown && <DocumentInfoPanel selectedFile={selected} />}
        </SideBySide>
      </FileDropArea>
    </Stacked>
  );
}
