/*
 * Shows one run of the tab as a table with two sections, made and failed, plus a progress bar, a
 * toolbar and an optional details panel. The run and its progress line come from the store, while
 * only the folding of sections is kept locally. From these, memoized steps derive first the two
 * lists, then the unfolded documents that selection and toolbar work with, and finally the table
 * rows with their headings. When the run finishes, one document is selected automatically.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { ProcessingLine } from '../../../store/documents/documentsState';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { BY_NAME, selectProcessedDocuments, sorted } from '../../../store/documents/lists';
import {
  failuresOf,
  remarksOf,
  type ResultRow,
  withFolderNames,
} from '../../../store/documents/run/failures';
import type { Run } from '../../../store/documents/run/run';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { type Status, StatusIcon } from '../../common/icons/Status';
import type { FieldColumn } from '../../common/table/column';
import { Heading } from '../../common/table/rows';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { changeTimeColumn, NAME_AND_NOTE_COLUMN, SIZE_COLUMN } from '../fileColumns';
import { FileTable } from '../FileTable';
import { DocumentInfoPanel } from '../info/DocumentInfoPanel';
import { SideBySide } from '../../common/layout';
import { useSelectedFile } from '../useSelectedFile';
import { failureHeadingText, resultTableHeadingText } from './headings';
import { ProgressLine } from './ProgressLine';
import { ResultToolbar } from './ResultToolbar';

/**
 * One shared empty list, used wherever a section is folded or left out.
 */
const NONE: readonly ResultRow[] = [];

const COLUMNS: readonly FieldColumn<ResultRow>[] = [
  NAME_AND_NOTE_COLUMN,
  SIZE_COLUMN,
  changeTimeColumn('ctime'),
];

/** Shows the progress of a run, and then its results. The run itself does not depend on this screen. */
export function ProcessingResultScreen() {
  const route = useTabRoute();
  const run = useAppSelector(({ documents }) => documents.runs[route]);
  const line = useAppSelector(({ documents }) => documents.processingLine[route]);
  // When a tab is closed, its state is deleted shortly before its screen disappears.
  return run && line ? <Results run={run} line={line} /> : null;
}

/**
 * Mounted only when both the run and its line exist, so the hooks below need no checks for missing
 * state.
 */
function Results({ run, line }: { readonly run: Run; readonly line: ProcessingLine }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const listed = useAppSelector((state) => selectProcessedDocuments(state, route)).docs;
  const sort = useAppSelector(({ user }) => user.sortParams[route]) ?? BY_NAME;
  // A missing flag means that the section is open, so both start unfolded.
  const [hidden, setHidden] = useState<{ readonly made?: boolean; readonly failed?: boolean }>({});
  const { order } = run;
  const isRunning = run.state !== 'finished';
  // True if the run makes an archive, or if it encrypts with a detached signature.
  const isPacking =
    order.operations.archiving || (order.operations.encrypt && order.settings.signType === 'detached');

  // Tested only after the end, because a missing success flag says nothing while the archive is
  // still being made.
  const isWithoutArchive = !isRunning && order.operations.archiving && !line.isArchivingSuccessfull;

  const failures = useMemo(() => sorted(failuresOf(run, line), sort), [run, line, sort]);
  const given = useMemo(() => sorted(order.files, sort), [order.files, sort]);
  // Splits the documents into two disjoint lists. A failed one is dropped from the first, while
  // one with a mere remark stays there and carries the remark as `failure`.
  const [made, failed] = useMemo(() => {
    const ids = new Set(failures.map(({ id }) => id));
    const remarks = remarksOf(run);
    // While an archive is being made, the source files are shown instead of the intermediate ones.
    const rows = (isRunning && isPacking ? given : listed).flatMap((file): ResultRow | [] => {
      if (ids.has(file.id)) return [];
      const failure = remarks.get(file.id);
      return failure ? { ...file, failure } : file;
    });
    if (isRunning) return [rows, failures];
    // Both lists are joined so that folder names are worked out over all rows at once, and then
    // cut apart again. With 3 made and 2 failed rows, the cut is at index 3. This relies on
    // `withFolderNames` keeping the order and number of rows.
    const all = withFolderNames([...rows, ...failures], order.pathToFileStorage);
    return [all.slice(0, rows.length), all.slice(rows.length)];
  }, [failures, listed, given, order, run, isRunning, isPacking]);

  const allFiles = useMemo(() => [...made, ...failed], [made, failed]);
  // Documents in a folded section are left out here, so neither the selection nor the toolbar is
  // offered them. `allFiles` above still contains them.
  const shown = useMemo(() => {
    const docs = [...(hidden.made ? NONE : made), ...(hidden.failed ? NONE : failed)];
    return { docs, ids: docs.map(({ id }) => id) };
  }, [made, failed, hidden]);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  /** Returns the id of the main result for a source file, for example its signature. */
  const mainResultOf = (id: string): string | undefined =>
    run.state === 'preparing'
      ? undefined
      : run.outcomes.find((outcome) => outcome.id === id)?.files.find(({ isFinal }) => isFinal)?.id;
  const selectedFile = useSelectedFile(shown.docs, mainResultOf);

  // A ref, because remembering that the selection was made must not cause another render.
  const isEndShown = useRef(false);
  // An effect event sees the latest rows and selection, although the effect below depends on
  // `isRunning` alone. As plain dependencies, they would run the effect again on each change of
  // the selection.
  const showEnd = useEffectEvent(() => {
    if (isEndShown.current) return;
    isEndShown.current = true;
    const first = shown.docs[0];
    // With rows a, b and c, where c has failed, a selection of a or none moves to c. If the user
    // has chosen b, it stays with b or moves to its main result.
    const current = selectedFile ?? first;
    // The first failed document gets selected, unless the user has selected another row than the first one.
    const failure = current === first ? failed[0] : undefined;
    // A signed document is listed beside its signature. Select the signature, or else the document would be sent without it.
    const documentId = failure?.id ?? (current && mainResultOf(current.id));
    if (documentId) dispatch(documentsActions.changeSelectedDocumentId({ fullRoute: route, documentId }));
  });
  // Also runs on mount, so a run that had finished before the screen was opened gets its selection
  // too.
  useEffect(() => {
    if (!isRunning) showEnd();
  }, [isRunning]);

  // Headings and files form one flat list for the table. The first section appears during the run
  // even while it is empty, but after the end only if it has rows.
  const rows = useMemo(() => {
    const section = (name: 'made' | 'failed', text: string, status: Status, files: readonly ResultRow[]) => {
      const isOpen = !hidden[name];
      // `isOpen` is the state before the click, so storing it as the hidden flag folds an open
      // section and unfolds a folded one.
      const toggle = { isOpen, onToggle: () => setHidden({ ...hidden, [name]: isOpen }) };
      // Without failures there is only one section, so its heading gets no toggle; spreading
      // `false` adds nothing.
      const heading = { text, icon: <StatusIcon status={status} />, ...(failed.length > 0 && toggle) };
      return [new Heading(heading), ...(isOpen ? files : NONE)];
    };
    return [
      ...(isRunning || made.length > 0
        ? isWithoutArchive
          ? section('made', 'Промежуточные файлы', 'info', made)
          : section(
              'made',
              resultTableHeadingText(line, order.operations),
              isRunning ? 'working' : 'good',
              made,
            )
        : NONE),
      ...(failed.length > 0
        ? section('failed', failureHeadingText(line, order.operations), 'bad', failed)
        : NONE),
    ];
  }, [made, failed, hidden, isRunning, isWithoutArchive, line, order]);

  return (
    <>
      <ProgressLine line={line} hasFailures={failed.length > 0} />
      <ResultToolbar run={run} shown={shown} failed={failed} />
      <SideBySide>
        <FileTable
          name="resultFiles"
          label="Результаты"
          columns={COLUMNS}
          files={rows}
          allFiles={allFiles}
          sort={sort}
          empty={<EmptyTabPlaceholder tab="documents" />}
        />
        {isPanelShown && <DocumentInfoPanel selectedFile={selectedFile} />}
      </SideBySide>
    </>
  );
}
