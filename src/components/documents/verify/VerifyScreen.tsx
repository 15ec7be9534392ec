/*
 * Shows the files of a verification tab as a tree, in which a file can be unfolded to reveal what
 * was extracted from it. The store holds the nodes, and selectors turn them into `rows` for the
 * table and `shown` for the toolbar and the selection. Ticking, unfolding and adding go back to
 * the store as thunks with the route, and the changed rows return through the same selectors. If a
 * web service ordered the check, the same content gets a row of buttons that sends the results or
 * closes the tab.
 */
import { useMemo } from 'react';
import { DATA_PATHS } from '../../../store/dataPaths';
import { withFolderNames } from '../../../store/documents/run/failures';
import {
  rowHolding,
  selectFilesInView,
  selectRowsInView,
  type VerifyRow,
} from '../../../store/documents/verify/rowsInView';
import { canExpandReverseNode, reverseNodeStatus } from '../../../store/documents/verify/nodeStatus';
import { tickBranches } from '../../../store/documents/verify/tickBranches';
import { addFileToReverseTab } from '../../../store/documents/verify/extractContents';
import { toggleNode } from '../../../store/documents/verify/toggleNode';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import { userActions } from '../../../store/user/userSlice';
import { selectCommandOfTab } from '../../../store/webApi/commandTabs';
import { answerWithChecks } from '../../../store/webApi/documentCommands';
import type { DocumentFileEntry } from '../../../types/documents';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { SideBySide, Stacked } from '../../common/layout';
import { StatusTag } from '../../common/icons/Status';
import type { Column } from '../../common/table/column';
import { RowName } from '../../common/table/RowName';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { FileNote, NAME_COLUMN, SIZE_COLUMN } from '../fileColumns';
import { FileDropArea } from '../FileDropArea';
import { FileDropZone } from '../FileDropZone';
import { FileIcon } from '../FileIcon';
import { FileTable } from '../FileTable';
import { DocumentInfoPanel } from '../info/DocumentInfoPanel';
import { useSelectedFile } from '../useSelectedFile';
import { ReverseFilesToolbar } from './ReverseFilesToolbar';

/**
 * The type parameter is `VerifyRow`, not a plain file, because the status is computed from the
 * tree node that a row carries.
 */
const STATUS: Column<VerifyRow> = {
  id: 'status',
  title: 'Статус',
  share: 0,
  minWidth: 216,
  cell: ({ node }) => {
    // Can be empty for a node without a status, and then the cell stays blank. The reason appears
    // as a tip on the wrapping element, while the tag gets the whole status.
    const status = reverseNodeStatus(node);
    return (
      status && (
        <span data-tip={status.reason}>
          <StatusTag {...status} />
        </span>
      )
    );
  },
};

/**
 * Takes the width, title and other settings of the shared name column but replaces its cell.
 * `cell` must come after the spread, or the shared one would win.
 */
const COLUMNS: readonly Column<VerifyRow>[] = [
  {
    ...NAME_COLUMN,
    cell: (file) => (
      <RowName icon={<FileIcon file={file} failedBadge="missing" />}>
        <EllipsisFileName name={file.name} />
        <FileNote file={file} />
      </RowName>
    ),
  },
  STATUS,
  SIZE_COLUMN,
];

/** Files whose signatures are checked, each followed by the files that were extracted from it. */
export function VerifyScreen() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const inView = useAppSelector((state) => selectRowsInView(state, route));
  // `withFolderNames` runs again only when the rows in view change, not on each toggle of the
  // panel.
  const rows = useMemo(() => withFolderNames(inView, DATA_PATHS.DEFAULT_DOCUMENTS_DIR), [inView]);
  // Files without their nodes, in the form that the shared toolbar hooks expect. `rows` has the
  // nodes that the status, the tree and the failure reason need.
  const shown = useAppSelector((state) => selectFilesInView(state, route));
  const allFiles = useAppSelector(({ documents }) => documents.uploadedForProcessFiles[route]);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // If the selected file is no longer in view, for example after its parent was folded,
  // `rowHolding` is asked first which row should be selected. Only if it returns nothing does the
  // hook take the nearest neighbour or the first row.
  const selected = useSelectedFile(shown.docs, (id) => rowHolding(rows, id));
  const command = useAppSelector((state) => selectCommandOfTab(state, route));
  // The files of a web service are stored by the key of the tab, unlike the document state, which
  // is stored by its route. The two must not be swapped.
  const key = useTabKey();
  // Until the entry exists, the button that sends the results stays disabled.
  const areFilesThere = useAppSelector(({ webApi }) => webApi.serviceFiles[key] !== undefined);
  const placeholder = <EmptyTabPlaceholder tab="reverseProcessTab" />;
  // Comes after all hooks, so that their order stays the same when the provider appears or
  // disappears.
  if (isProviderMissing) return placeholder;

  const addFiles = (files: readonly DocumentFileEntry[]): void => {
    dispatch(addFileToReverseTab(route, files));
  };
  // Built once and then placed in one of two frames, so that ordinary tabs and those of a web
  // service show the same list.
  const content = (
    <>
      {rows.length > 0 ? (
        <>
          <ReverseFilesToolbar shown={shown} addFiles={addFiles} />
          <SideBySide>
            <FileTable
              name="verifyFiles"
              label="Файлы"
              columns={COLUMNS}
              files={rows}
              allFiles={allFiles}
              onTick={(ids) => dispatch(tickBranches(route, ids))}
              tree={{
                levelOf: ({ node }) => node.level,
                // Gives three answers. A node with children reports its stored state. One without
                // children that can still be expanded counts as closed, so that the user can open
                // it. For all others `undefined` says that there is nothing to unfold.
                isOpen: ({ node }) =>
                  node.children.length > 0
                    ? node.state.expanded
                    : canExpandReverseNode(node)
                      ? false
                      : undefined,
                // Passes the whole row, not just its id, so the thunk has the node at hand.
                onToggle: (row, isOpen) => dispatch(toggleNode(route, row, isOpen)),
              }}
              // Not sortable: files stay in the order in which they were added, each followed by its contents.
              onSort={undefined}
              empty={placeholder}
            />
            {isPanelShown && selected && (
              <DocumentInfoPanel
                selectedFile={selected}
                failure={rows.find(({ id }) => id === selected.id)?.node.reason}
              />
            )}
          </SideBySide>
        </>
      ) : (
        <FileDropZone target="reverse" onFiles={addFiles} />
      )}
    </>
  );
  // Only a tab without a command is wrapped in the drop area. Below this line `command` is known
  // to be defined, which the accept button needs for its key.
  if (!command) return <FileDropArea onFiles={addFiles}>{content}</FileDropArea>;
  return (
    <Stacked>
      {content}
      <DialogButtonRow
        cancelAction={() => dispatch(userActions.closeTab(route))}
        acceptTitle="Отправить"
        acceptAction={() => dispatch(answerWithChecks(command.parsedURL.key))}
        disabled={!areFilesThere}
      />
    </Stacked>
  );
}
