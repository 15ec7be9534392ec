/*
 * Lays out the tab where the user gathers files and switches on the operations to run on them. The
 * store keeps the files, the operations and the selected file under the route of the tab, while
 * only the folded state of the settings lives in the component. Dropped and picked files go
 * through `addFiles` into the store and come back as `shown`, which feeds the table, the toolbar
 * and the info panel. A tab that has a web service command takes no files from the user.
 */
import Collapse from '@mui/material/Collapse';
import { styled } from '@mui/material/styles';
import { type UIEvent, useMemo, useRef, useState } from 'react';
import { DATA_PATHS } from '../../../store/dataPaths';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectUploadedDocuments } from '../../../store/documents/lists';
import { withFolderNames } from '../../../store/documents/run/failures';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import { selectCommandOfTab } from '../../../store/webApi/commandTabs';
import type { DocumentFileEntry } from '../../../types/documents';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { changeTimeColumn, NAME_AND_NOTE_COLUMN, SIZE_COLUMN } from '../fileColumns';
import { FileDropArea } from '../FileDropArea';
import { FileDropZone } from '../FileDropZone';
import { FileTable } from '../FileTable';
import { DocumentInfoPanel } from '../info/DocumentInfoPanel';
import { SideBySide } from '../../common/layout';
import { useSelectedFile } from '../useSelectedFile';
import { ChooseEncryptCertificates } from './ChooseEncryptCertificates';
import { ChoosePathToSaveResult } from './ChoosePathToSaveResult';
import { ChooseSignCertificates } from './ChooseSignCertificates';
import { OperationSettingsAccordion } from './OperationSettingsAccordion';
import { OperationsRow } from './OperationsRow';
import { SignAndEncryptRunBar } from './SignAndEncryptRunBar';
import { SignToolbar } from './SignToolbar';

/**
 * Built once outside the component, so the table gets the same array on each render.
 */
const COLUMNS = [NAME_AND_NOTE_COLUMN, SIZE_COLUMN, changeTimeColumn('mtime')];

/** Scrolls if the open settings leave too little room for the files. */
const Body = styled('div')({
  position: 'relative',
  flex: 1,
  minHeight: 0,
  display: 'flex',
  flexDirection: 'column',
  overflow: 'hidden auto',
  '& > .files': { flex: '1 0 230px', minHeight: 0, display: 'flex' },
});

/** Scroll distance after which the open settings are folded, by the operations that are on. Archiving has no settings. */
const FOLD_DISTANCE_PX = { sign: 160, encrypt: 100, both: 260 };

/** Screen for choosing files and the operations to run on them. */
export function SignAndEncryptScreen() {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const shown = useAppSelector((state) => selectUploadedDocuments(state, fullRoute));
  // Memoized on the list, so that folding the settings or toggling the panel does not build new
  // rows. Only the table gets these rows; the toolbar and the selection work with `shown.docs`.
  const files = useMemo(() => withFolderNames(shown.docs, DATA_PATHS.DEFAULT_DOCUMENTS_DIR), [shown.docs]);
  // May be undefined for a route that has no entry, hence the `?.` below. A missing entry counts
  // as no operation being on.
  const operations = useAppSelector(({ documents }) => documents.processOperations[fullRoute]);
  const [areSettingsOpen, setAreSettingsOpen] = useState(false);
  const selectedFile = useSelectedFile(shown.docs);
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  // Besides blocking the drop area, this keeps the table on screen while the list is empty, since
  // the drop zone would invite the user to add files.
  const isOrdered = useAppSelector((state) => selectCommandOfTab(state, fullRoute) !== undefined);

  const addFiles = (data: readonly DocumentFileEntry[]): void => {
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute, data }));
  };
  // Folds the settings if neither signing nor encryption is on: archiving has no settings.
  if (areSettingsOpen && !operations?.sign && !operations?.encrypt) setAreSettingsOpen(false);
  // Null while the settings are folded, because `unmountOnExit` removes the element after the
  // transition.
  const settings = useRef<HTMLDivElement>(null);
  /** Folds the settings when the user scrolls past their end to the files. */
  const leaveSettings = ({ currentTarget: body }: UIEvent<HTMLElement>): void => {
    // With the settings folded there is nothing to measure, so scrolling the files has no effect
    // here.
    if (!settings.current) return;
    // The `encrypt` distance is also the fallback if neither operation is on, but then the
    // settings have already been folded during rendering.
    const far =
      FOLD_DISTANCE_PX[
        operations?.sign && operations.encrypt ? 'both' : operations?.sign ? 'sign' : 'encrypt'
      ];
    // The scroll position at which the lower edge of the settings comes into view. `offsetTop` is
    // counted from `Body`, because `Body` has `position: relative`. For settings that start at 60
    // and are 700 high in a body of 500, this is 60 + 700 - 500 = 260.
    const end = settings.current.offsetTop + settings.current.offsetHeight - body.clientHeight;
    // Both limits must be passed. With only signing on and an `end` of 260, the fold comes after
    // 260, not after 160, so that tall settings can be read to their end. If the settings fit into
    // the body, `end` may be negative and the fixed distance decides.
    if (body.scrollTop > Math.max(far, end)) setAreSettingsOpen(false);
  };
  // Must stay below all hooks, because React needs the same hooks in the same order on each
  // render.
  if (isProviderMissing) return <EmptyTabPlaceholder tab="processFileTab" />;
  return (
    <>
      <Body onScroll={leaveSettings}>
        <OperationsRow
          areSettingsOpen={areSettingsOpen}
          toggleSettings={() => setAreSettingsOpen(!areSettingsOpen)}
        />
        <Collapse ref={settings} in={areSettingsOpen} timeout={100} unmountOnExit sx={{ flexShrink: 0 }}>
          <OperationSettingsAccordion />
        </Collapse>
        {operations?.sign && <ChooseSignCertificates />}
        {operations?.encrypt && <ChooseEncryptCertificates />}
        <ChoosePathToSaveResult />
        <div className="files">
          <FileDropArea onFiles={isOrdered ? undefined : addFiles}>
            {shown.docs.length > 0 || isOrdered ? (
              <>
                <SignToolbar shown={shown} addFiles={addFiles} isOrdered={isOrdered} />
                <SideBySide>
                  <FileTable name="signFiles" label="Файлы" columns={COLUMNS} files={files} empty={null} />
                  {isPanelShown && <DocumentInfoPanel selectedFile={selectedFile} />}
                </SideBySide>
              </>
            ) : (
              <FileDropZone target="sign" onFiles={addFiles} />
            )}
          </FileDropArea>
        </div>
      </Body>
      <SignAndEncryptRunBar />
    </>
  );
}
