/*
 * Shows the documents of the Archive in a drawer, with ticks on those that the current tab already
 * holds. The panel type in the store selects a target from the areas, and the target tells which
 * files are held and creates the actions that add or remove some. Ticks are not stored: ticking
 * changes the files of the tab, and the new ticks are derived from these.
 */
import Box from '@mui/material/Box';
import { useEffect, useLayoutEffect } from 'react';
import { columnDate } from '../../../shared/text/dates';
import { reloadLocalDocuments } from '../../../store/documents/archive';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectPanelDocuments } from '../../../store/documents/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { DocumentFileEntry } from '../../../types/documents';
import { SearchField } from '../../common/fields/SearchField';
import type { FieldColumn } from '../../common/table/column';
import { DataTable } from '../../common/table/DataTable';
import type { DocumentTarget } from '../../shell/area';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useAreas } from '../../shell/joinAreas';
import { useTabRoute } from '../../shell/tabPlace';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { NAME_COLUMN } from '../fileColumns';

const COLUMNS: readonly FieldColumn<DocumentFileEntry>[] = [
  { ...NAME_COLUMN, minWidth: 160 },
  {
    id: 'mtime',
    title: 'Изменено',
    share: 0,
    minWidth: 110,
    isQuiet: true,
    cell: ({ mtime }) => columnDate(mtime),
  },
];

const idOf = ({ id }: DocumentFileEntry): string => id;

/** Panel that adds documents from the Archive to a tab. Each tick adds or removes a document at once. */
export function AddDocumentsPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { showPanel, type } = useAppSelector(({ documents }) => documents.settingsDocumentsPanel);
  // Takes the first area that has a target for this type. If there is none, the drawer stays
  // without a list.
  const target = useAreas().list.find(({ documentTargets }) => documentTargets?.[type ?? ''])
    ?.documentTargets?.[type ?? ''];
  const close = (): void =>
    void dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: false }));
  // Closes the panel when the user switches to another tab.
  useLayoutEffect(() => {
    // Also runs on mount, so a panel left open in the store does not reappear. A layout effect
    // runs before the browser paints, so the new tab is not first drawn with the old panel.
    dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: false }));
  }, [dispatch, route]);
  return (
    <TopBarDrawer isOpen={showPanel} close={close} title="Добавить документы" width={480}>
      {target && <ArchiveList target={target} />}
    </TopBarDrawer>
  );
}

function ArchiveList({ target }: { readonly target: DocumentTarget }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { docs } = useAppSelector((state) => selectPanelDocuments(state, route));
  const held = useAppSelector((state) => target.held(state, route));
  const search = useAppSelector(({ documents }) => documents.searchStrOnPanel);
  // Stored under the route of the tab, the key that `FileTable` uses too.
  const sort = useAppSelector(({ user }) => user.sortParams[route]);
  const isLoading = useAppSelector(({ documents }) => documents.isDocumentsLoading);

  // The Archive may have changed since it was last read.
  useEffect(() => void dispatch(reloadLocalDocuments({ isUnasked: true })), [dispatch]);

  // Documents are matched with the files of the tab by path, not by id. If the tab has no list
  // yet, `held` is undefined and the set is empty.
  const heldPaths = new Set(held?.map(({ path }) => path));
  // Gets the complete new list of ticked ids and works out the difference to the files held. If
  // the tab holds A and B and the ids are those of B and C, C is added and A removed. Only
  // documents in `docs` are compared, so files of the tab that are not listed here stay in it.
  const tick = (ids: readonly string[]): void => {
    const wanted = new Set(ids);
    const added = docs.filter(({ id, path }) => wanted.has(id) && !heldPaths.has(path));
    const removed = docs.filter(({ id, path }) => !wanted.has(id) && heldPaths.has(path));
    // A side without changes yields false and is skipped below, so a single tick dispatches one
    // action.
    const reactions = [
      added.length > 0 && target.add(added, route),
      removed.length > 0 && target.remove(removed, route),
    ];
    for (const reaction of reactions) if (reaction) dispatch(reaction);
  };
  // Follows the files of the tab, so one that is removed elsewhere loses its tick here. A click on
  // a row passes this list to `tick` with the id of the row added or taken out.
  const ticked = docs.filter(({ path }) => heldPaths.has(path)).map(idOf);
  return (
    <>
      <Box sx={{ flexShrink: 0, px: 3, pb: 2 }}>
        <SearchField
          autoFocus
          value={search}
          placeholder="Введите наименование документа"
          onChange={(text) => dispatch(documentsActions.setSearchStrOnPanel(text))}
        />
      </Box>
      <DataTable
        name="addDocuments"
        label="Документы Архива"
        columns={COLUMNS}
        rows={docs}
        idOf={idOf}
        sort={sort}
        onSort={(data) => dispatch(userActions.changeSortParams({ index: route, data }))}
        ticked={ticked}
        onTick={tick}
        onPick={({ id }) => tick(ticked.includes(id) ? ticked.filter((one) => one !== id) : [...ticked, id])}
        hasTickAll
        isLoading={isLoading}
        empty={<EmptyTabPlaceholder tab="documentsArchive" isFiltered={search !== ''} rightPanel={false} />}
      />
    </>
  );
}
