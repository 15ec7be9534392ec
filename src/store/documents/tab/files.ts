import type { DocumentFileEntry, PowerOfAttorney, RowSignProps } from '../../../types/documents';
import type { FileFacts } from '../../../types/fileInfo';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import { chosenRows } from '../../chosenRows';
import { routeFamily } from '../../user/routes';
import type { DocumentList, DocumentsState } from '../documentsState';
import { noteListed } from '../seen';
import { changeNodes, type ReverseNode } from '../verify/reverseNode';
import { closeReportDetails } from './report';

/** Reducers for the file list of a tab: its rows, its ticks, its selected row, and the results of checks. */

interface OfRoute {
  readonly fullRoute: string;
}

/** Adds files to the tab, except those whose path is already listed. */
export function saveUploadedForProcessFiles(
  state: DocumentsState,
  { fullRoute, data }: OfRoute & { readonly data: DocumentList },
): void {
  const files = withoutDraftProxy(state.uploadedForProcessFiles[fullRoute]) ?? [];
  const known = new Set(files.map(({ path }) => path));
  const added = data.filter(({ path }) => !known.has(path));
  noteListed(state, added);
  state.uploadedForProcessFiles[fullRoute] = [...files, ...added];
}

export function deleteAllUploadedFiles(state: DocumentsState, fullRoute: string): void {
  state.uploadedForProcessFiles[fullRoute] = [];
}

/** Removes the files with the given paths. Without `path`, removes the ticked rows, or else the selected one. */
export function deleteUploadedForProcessFiles(
  state: DocumentsState,
  { fullRoute, path }: OfRoute & { readonly path?: string | readonly string[] },
): void {
  const files = state.uploadedForProcessFiles[fullRoute];
  if (!files) return;
  if (path) {
    const paths = new Set(typeof path === 'string' ? [path] : path);
    state.uploadedForProcessFiles[fullRoute] = files.filter((file) => !paths.has(file.path));
    return;
  }
  const selected = state.selectedDocumentId[fullRoute];
  const gone = new Set(chosenRows(files, state.idsOfCheckedDocuments[fullRoute], selected));
  if (gone.size === 0) return;
  const left = files.filter((file) => !gone.has(file));
  state.uploadedForProcessFiles[fullRoute] = left;
  if (left.every(({ id }) => id !== selected)) state.selectedDocumentId[fullRoute] = '';
  state.idsOfCheckedDocuments[fullRoute] = [];
}

/** A list of ids replaces all ticks. A single id is added to them. */
export function addToListOfCheckedDocuments(
  state: DocumentsState,
  { fullRoute, fileId }: OfRoute & { readonly fileId: string | readonly string[] },
): void {
  const ticked = state.idsOfCheckedDocuments[fullRoute] ?? [];
  if (typeof fileId !== 'string') state.idsOfCheckedDocuments[fullRoute] = fileId;
  else if (!ticked.includes(fileId)) state.idsOfCheckedDocuments[fullRoute] = [...ticked, fileId];
}

export function removeFromListOfCheckedDocuments(
  state: DocumentsState,
  { fullRoute, fileId }: OfRoute & { readonly fileId: string },
): void {
  const ticked = state.idsOfCheckedDocuments[fullRoute] ?? [];
  state.idsOfCheckedDocuments[fullRoute] = fileId === 'all' ? [] : ticked.filter((id) => id !== fileId);
}

/** Also closes open details of the signature report, because they belong to another file. */
export function changeSelectedDocumentId(
  state: DocumentsState,
  { fullRoute, documentId }: OfRoute & { readonly documentId: string },
): void {
  state.selectedDocumentId[fullRoute] = documentId;
  closeReportDetails(state, fullRoute);
}

export interface FileCheckResult<T> extends OfRoute {
  /** First part of the route: "processFileTab" of "/processFileTab/:3". */
  readonly routeName: string;
  readonly fileId: string;
  readonly data: T;
}

type Findings = ReadonlyMap<string, Partial<DocumentFileEntry>>;

const withFindings = (files: DocumentList, findings: Findings): DocumentList =>
  files.map((file) => {
    const found = findings.get(file.id);
    return found ? { ...file, ...found } : file;
  });

/** Stores results of checks in the rows of the list that the tab shows. */
function saveFindings(
  state: DocumentsState,
  { routeName, fullRoute }: Pick<FileCheckResult<unknown>, 'routeName' | 'fullRoute'>,
  archive: 'localDocuments' | 'attachedDocuments',
  findings: Findings,
): void {
  if (routeName === 'documents') {
    state[archive] = withFindings(withoutDraftProxy(state[archive]), findings);
    return;
  }
  const isTab = routeName === 'processFileTab' || routeName === 'reverseProcessTab';
  const lists = isTab
    ? state.uploadedForProcessFiles
    : routeName === 'processResult'
      ? state.processedFiles
      : undefined;
  const files = withoutDraftProxy(lists?.[fullRoute]);
  if (lists && files) lists[fullRoute] = withFindings(files, findings);
  if (routeName === 'processResult') saveOfFailed(state, fullRoute, findings);
}

/** Failed documents are listed from the run's own copy (`order`), so their check results are stored there. */
function saveOfFailed(state: DocumentsState, fullRoute: string, findings: Findings): void {
  const run = withoutDraftProxy(state.runs[fullRoute]);
  // While a run is being prepared, `runFileProcessing` recognises it by the `order` object, so that must not be replaced.
  if (!run || run.state === 'preparing' || !run.order.files.some(({ id }) => findings.has(id))) return;
  state.runs[fullRoute] = { ...run, order: { ...run.order, files: withFindings(run.order.files, findings) } };
}

/** Updates size and times of a tab's files. Their check results stay. */
export function updateFileFacts(
  state: DocumentsState,
  { fullRoute, now }: OfRoute & { readonly now: readonly (FileFacts & Pick<DocumentFileEntry, 'atime'>)[] },
): void {
  if (now.length === 0) return;
  const facts = new Map(
    now.map(({ path, size, mtime, atime, ctime }) => [path, { size, mtime, atime, ctime }]),
  );
  // Rows are found by id, which is not always the path.
  for (const { id, path } of withoutDraftProxy(state.uploadedForProcessFiles[fullRoute]) ?? []) {
    const found = facts.get(path);
    if (found) facts.set(id, found);
  }
  const routeName = routeFamily(fullRoute);
  saveFindings(state, { routeName, fullRoute }, 'localDocuments', facts);
}

export interface FileChecks extends Pick<FileCheckResult<unknown>, 'routeName' | 'fullRoute'> {
  readonly checks: readonly (Pick<FileCheckResult<readonly RowSignProps[]>, 'fileId' | 'data'> &
    Pick<DocumentFileEntry, 'chosenDocument' | 'wasEncrypted'>)[];
}

/** Returns the fields of a row that a check changes. A document that the user chose earlier stays. */
export const findingsOf = ({
  data: signProps,
  chosenDocument,
  wasEncrypted,
}: Omit<FileChecks['checks'][number], 'fileId'>): Partial<DocumentFileEntry> => ({
  signProps,
  ...(chosenDocument !== undefined && { chosenDocument }),
  ...(wasEncrypted && { wasEncrypted }),
});

export function updateFilesInfo(state: DocumentsState, found: FileChecks): void {
  const { fullRoute, checks } = found;
  const findings = checks.map((check) => [check.fileId, findingsOf(check)] as const);
  const isArchive = state.departmentToDisplay === 'documents';
  saveFindings(state, found, isArchive ? 'localDocuments' : 'attachedDocuments', new Map(findings));
  const nodes = withoutDraftProxy(state.reverseNodes[fullRoute]);
  if (!nodes) return;
  const changes = findings.map(
    ([id, { signProps = [] }]) => [id, (node: ReverseNode) => ({ ...node, signProps })] as const,
  );
  state.reverseNodes[fullRoute] = changeNodes(nodes, new Map(changes));
}

export function updateFileInfo(
  state: DocumentsState,
  { routeName, fullRoute, ...check }: FileCheckResult<readonly RowSignProps[]>,
): void {
  updateFilesInfo(state, { routeName, fullRoute, checks: [check] });
}

/** `data` is `null` if the file is no power of attorney. */
export function updateMCHDInfo(state: DocumentsState, found: FileCheckResult<PowerOfAttorney | null>): void {
  saveFindings(state, found, 'localDocuments', new Map([[found.fileId, { xmlProps: found.data }]]));
}
