import { isDraft, original } from '@reduxjs/toolkit';
import type { ProcessOperations } from '../../../types/batches';
import type { DocumentFileEntry } from '../../../types/documents';
import type { ResultFileInfo } from '../../../types/processing';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { DocumentList, DocumentsState, ProcessingLine } from '../documentsState';
import { noteListed, noteSeen } from '../seen';
import { type FileOutcome, hasFailed, type Run, type RunSnapshot } from './run';

/** Changes to what a result tab shows: how far its run has come, what waits, and what was made. */

interface OfRoute {
  /** Of the result tab. */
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

/** Rounded steps must not reach the end before the last file has. */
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

/** Counts one step; the file's row gives way to what was made of it. */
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

/** Of rows with one id only the first goes: the others are results that a web service knows by the same id. */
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

/** With an archive and without sources nothing but the archive stays. */
const leavesOnlyArchive = ({ operations, settings }: RunSnapshot): boolean =>
  Boolean(operations.archiving && operations.encrypt && settings.deleteSourceFiles);

const undrafted = <T>(value: T): T => (isDraft(value) ? (original(value as object) as T) : value);

/** What was made of a secret document is none any more only when it is encrypted. */
const marked =
  ({ operations }: RunSnapshot, source: DocumentFileEntry | undefined) =>
  <File extends object>(file: File): File =>
    source?.wasEncrypted && !operations.encrypt ? { ...file, wasEncrypted: true } : file;

/** Takes in what became of many files at once. A file whose outcome is known already counts no second time. */
export function saveOutcomes(
  state: DocumentsState,
  { fullRoute, outcomes }: OfRoute & { readonly outcomes: readonly FileOutcome[] },
): void {
  // Read through the state's draft, thousands of files would cost more time than there is between two frames.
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
  // The one step of a run that only archives is the archive.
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
  // A signature that the user adds to a listed file changes it.
  noteSeen(state, { files: results.filter(({ signProps }) => signProps) });
  // Results take the place of their document: a list that is nearly in order is sorted in no time.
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
  /** Absent for files that were taken apart. */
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

/** Results that lie in the documents folder itself join the archive. */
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

/** Other rows are shown: ticks on rows out of sight would surprise. */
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
