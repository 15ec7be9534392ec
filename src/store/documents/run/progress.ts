import { isDraft, original } from '@reduxjs/toolkit';
import type { ProcessOperations } from '../../../types/batches';
import type { DocumentFileEntry } from '../../../types/documents';
import type { ResultFileInfo } from '../../../types/processing';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { DocumentList, DocumentsState, ProcessingLine } from '../documentsState';
import { noteListed, noteSeen } from '../seen';
import { type FileOutcome, hasFailed, type Run, type RunSnapshot } from './run';

/** Reducers for a result tab: the progress of its run, waiting files, and results. */

interface OfRoute {
  /** Route of the result tab. */
  readonly fullRoute: string;
}

export function setProcessingLine(
  state: DocumentsState,
  {
    fullRoute,
    filesLength,
    processOperations,
    uploadedFiles,
  }: OfRoute & {
    readonly filesLength: number;
    readonly processOperations: ProcessOperations;
    readonly uploadedFiles: DocumentList;
  },
): void {
  const isArchiveOnly = Boolean(processOperations.archiving && !processOperations.sign);
  const steps = isArchiveOnly ? 1 : filesLength + (processOperations.archiving ? 1 : 0);
  noteListed(state, uploadedFiles);
  state.processedFiles[fullRoute] = uploadedFiles.map((file) => ({ ...file, isFinal: true }));
  state.processingLine[fullRoute] = {
    percentsOfDone: 0,
    percentsForOneFile: Number((100 / steps).toFixed(2)),
    filesArrayLength: steps,
    filesSuccess: 0,
    filesError: 0,
    errorItems: [],
    isArchivingSuccessfull: false,
  };
}

/** Keeps rounded percentages from reaching 100 before the last file is done. */
const ALMOST_DONE = 99.99;

function countSteps(
  line: ProcessingLine,
  steps: readonly { readonly type: 'filesSuccess' | 'filesError'; readonly item?: DocumentFileEntry }[],
): ProcessingLine {
  const failed = steps.filter(({ type }) => type === 'filesError');
  const filesError = line.filesError + failed.length;
  const filesSuccess = line.filesSuccess + steps.length - failed.length;
  const reached = line.percentsOfDone + steps.length * line.percentsForOneFile;
  return {
    ...line,
    filesError,
    filesSuccess,
    percentsOfDone: filesError + filesSuccess >= line.filesArrayLength ? 100 : Math.min(reached, ALMOST_DONE),
    errorItems: [...line.errorItems, ...failed.flatMap(({ item }) => item ?? [])],
  };
}

/** Counts one finished step, and removes the row of its file. */
export function setPercentsOfProcessingLine(
  state: DocumentsState,
  step: OfRoute & { readonly type: 'filesSuccess' | 'filesError'; readonly item?: DocumentFileEntry },
): void {
  const { fullRoute, item } = step;
  const line = state.processingLine[fullRoute];
  if (!line) return;
  state.processingLine[fullRoute] = countSteps(line, [step]);
  if (item) state.processedFiles[fullRoute] = withoutWaiting(state.processedFiles[fullRoute], [item.id]);
}

/**
 * Removes the rows of processed files. A result may have the id of its source file, but comes later in the list. So only the
 * first row with each id is removed.
 */
function withoutWaiting(files: DocumentList = [], ids: readonly string[]): DocumentList {
  const done = new Set(ids);
  return files.filter(({ id }) => !done.delete(id));
}

export function saveProcessedFiles(
  state: DocumentsState,
  { fullRoute, data }: OfRoute & { readonly data: DocumentList },
): void {
  state.processedFiles[fullRoute] = [...(state.processedFiles[fullRoute] ?? []), ...data];
}

export const beginRun = (
  state: DocumentsState,
  { fullRoute, order }: OfRoute & { order: RunSnapshot },
): void => {
  state.runs[fullRoute] = { order, state: 'preparing' };
  setProcessingLine(state, {
    fullRoute,
    filesLength: order.files.length,
    processOperations: order.operations,
    uploadedFiles: order.files,
  });
  const { sign, encrypt, archiving } = order.operations;
  const { signType, separateArchivesForSignResults } = order.settings;
  // The signed documents are listed beside their signatures, unless an archive holds both.
  if (sign && !encrypt && !archiving && signType === 'detached' && !separateArchivesForSignResults) {
    state.showAllFiles[fullRoute] = true;
  }
};

export function changeRun(state: DocumentsState, { fullRoute, run }: OfRoute & { run: Run }): void {
  if (state.runs[fullRoute]) state.runs[fullRoute] = run;
}

/** Whether all other results are deleted, so that only the archive is left. */
const leavesOnlyArchive = ({ operations, settings }: RunSnapshot): boolean =>
  Boolean(operations.archiving && operations.encrypt && settings.deleteSourceFiles);

const undrafted = <T>(value: T): T => (isDraft(value) ? (original(value as object) as T) : value);

/**
 * Marks the results of a document that came from an encrypted file, because they are as secret as the document. Results that the
 * run encrypts need no mark.
 */
const marked =
  ({ operations }: RunSnapshot, source: DocumentFileEntry | undefined) =>
  <File extends object>(file: File): File =>
    source?.wasEncrypted && !operations.encrypt ? { ...file, wasEncrypted: true } : file;

/** Stores the results of several files at once. A file whose result is already known is skipped. */
export function saveOutcomes(
  state: DocumentsState,
  { fullRoute, outcomes }: OfRoute & { readonly outcomes: readonly FileOutcome[] },
): void {
  // Reading thousands of files through the draft proxy would block the window.
  const run = undrafted(state.runs[fullRoute]);
  const files = undrafted(state.processedFiles[fullRoute]);
  const line = state.processingLine[fullRoute];
  if (!run || !line || (run.state !== 'running' && run.state !== 'stopping')) return;
  const known = new Set(run.outcomes.map(({ id }) => id));
  const fresh = outcomes.filter(({ id }) => !known.has(id) && known.add(id));
  if (fresh.length === 0) return;
  state.runs[fullRoute] = { ...run, outcomes: [...run.outcomes, ...fresh] };

  const { order } = run;
  const sources = new Map(order.files.map((file) => [file.id, file]));
  const isArchiveOnly = order.operations.archiving && !order.operations.sign;
  // A run that archives without signing has one step, which is counted when the archive is ready.
  if (!isArchiveOnly) {
    state.processingLine[fullRoute] = countSteps(
      line,
      fresh.map((outcome) => ({
        type: hasFailed(outcome) ? 'filesError' : 'filesSuccess',
        item: sources.get(outcome.id),
      })),
    );
  }
  const results = fresh.flatMap(({ files: made }) => made);
  noteListed(state, results);
  // A new signature changes a listed file, so the record of what the user has seen must change as well.
  noteSeen(state, { files: results.filter(({ signProps }) => signProps) });
  // Results replace their document in the list, because a list that is almost sorted is sorted quickly.
  const made = new Map(
    fresh.map(({ id, files: results }) => [
      id,
      leavesOnlyArchive(order) ? [] : results.map(marked(order, sources.get(id))),
    ]),
  );
  state.processedFiles[fullRoute] = (files ?? []).flatMap((file) => {
    const results = made.get(file.id);
    made.delete(file.id);
    return results ?? file;
  });
}

export interface RunEnd extends OfRoute {
  readonly resultStatus: string;
  readonly archives: readonly ResultFileInfo[];
  readonly operations?: ProcessOperations;
  readonly isArchivingSuccessfull: boolean;
}

export function setFileProcessResult(state: DocumentsState, end: RunEnd): void {
  const { fullRoute, operations } = end;
  const isArchiveOnly = operations?.archiving && !operations.sign;
  const order = state.runs[fullRoute]?.order;
  const secret = order?.files.find(({ wasEncrypted }) => wasEncrypted);
  const archives = end.archives.map((archive) => ({ ...archive, id: archive.path }));
  state.processedFiles[fullRoute] = [
    ...(isArchiveOnly ? [] : (state.processedFiles[fullRoute] ?? [])),
    ...(order ? archives.map(marked(order, secret)) : archives),
  ];
  state.processResultStatus[fullRoute] = end.resultStatus;
  const line = state.processingLine[fullRoute];
  if (line) {
    state.processingLine[fullRoute] = { ...line, isArchivingSuccessfull: end.isArchivingSuccessfull };
  }
}

/** Adds results that were saved in the folder of the Archive to its list. */
export function reloadLocalDocumentsAfterProcess(
  state: DocumentsState,
  { fullRoute, pathToFileStorage }: OfRoute & { readonly pathToFileStorage: string },
): void {
  const known = new Set(withoutDraftProxy(state.localDocuments).map(({ path }) => path));
  const added = (state.processedFiles[fullRoute] ?? []).filter(
    ({ dirname, path }) => dirname === pathToFileStorage && !known.has(path),
  );
  if (added.length > 0) state.localDocuments = [...state.localDocuments, ...added];
}

/** Shows or hides further rows of a result tab. Also removes all ticks, because some of the ticked rows may now be hidden. */
const showMore =
  (name: 'showAllFiles' | 'showMCHDFiles') =>
  (state: DocumentsState, fullRoute: string, isShown: boolean): void => {
    state[name][fullRoute] = isShown;
    state.idsOfCheckedDocuments[fullRoute] = [];
  };
const showAll = showMore('showAllFiles');
const showMCHD = showMore('showMCHDFiles');

export const setShowAllFiles = (
  state: DocumentsState,
  { index, data }: { index: string; data: boolean },
): void => showAll(state, index, data);
export const setShowMCHDFiles = (
  state: DocumentsState,
  { fullRoute, data }: OfRoute & { data: boolean },
): void => showMCHD(state, fullRoute, data);
