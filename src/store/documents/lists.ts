import { createSelector } from '@reduxjs/toolkit';
import { textFinder } from '../../shared/text/foldText';
import { getArrayOfObjectsWithUniqueKey, sortList } from '../../shared/lists';
import type { DocumentFileEntry } from '../../types/documents';
import { chosenRows } from '../chosenRows';
import type { RootState } from '../state';
import type { SortParams } from '../user/userState';
import type { DocumentList, DocumentsState } from './documentsState';
import type { RunSnapshot } from './run/run';

/** Rows of a documents list, in the order shown. */
export interface ShownDocuments {
  readonly docs: DocumentList;
  readonly ids: readonly string[];
}

const NONE: DocumentList = [];

const shown = (docs: DocumentList): ShownDocuments => ({ docs, ids: docs.map(({ id }) => id) });

export const sorted = <File extends DocumentFileEntry>(
  docs: readonly File[],
  sort: SortParams | undefined,
): readonly File[] => (sort ? sortList({ ...sort, sortBy: sort.sortBy as keyof File, data: docs }) : docs);

const named = (docs: DocumentList, text: string | undefined): DocumentList => {
  const holds = textFinder(text ?? '');
  return text ? docs.filter(({ name }) => !name || holds(name)) : docs;
};

const sortOf = ({ user }: RootState, route: string) => user.sortParams[route];
const searchOf = ({ user }: RootState, route: string) => user.searchString[route];

/** Files of a signing tab, in the order shown. */
export const selectUploadedDocuments = createSelector(
  [({ documents }: RootState, route: string) => documents.uploadedForProcessFiles[route] ?? NONE, sortOf],
  (docs, sort) => shown(sorted(docs, sort)),
);

const ARCHIVE = '/documents';

/** Columns that one list of the documents screen has and the other lacks. */
const ONLY_IN: Readonly<Record<string, DocumentsState['departmentToDisplay']>> = {
  ctime: 'documents',
  birthtime: 'attachments',
  Subject: 'attachments',
};
const NEWEST_FIRST: Readonly<Record<DocumentsState['departmentToDisplay'], SortParams>> = {
  documents: { sortBy: 'ctime', sortDirection: 'DESC' },
  attachments: { sortBy: 'birthtime', sortDirection: 'DESC' },
};

/** Sort order of the documents screen: newest first, unless the user has chosen a column that the open list has. */
export const selectArchiveSort = ({ documents, user }: RootState): SortParams => {
  const view = documents.departmentToDisplay;
  const wanted = user.sortParams[ARCHIVE];
  return wanted && (ONLY_IN[wanted.sortBy] ?? view) === view ? wanted : NEWEST_FIRST[view];
};

/** Files of the Archive or attachments of letters, whichever list is open. */
export const selectArchiveDocuments = createSelector(
  [
    ({ documents }: RootState) =>
      documents.departmentToDisplay === 'attachments'
        ? documents.attachedDocuments
        : documents.localDocuments,
    (state: RootState) => searchOf(state, ARCHIVE),
    selectArchiveSort,
  ],
  (docs, text, sort) => shown(sorted(named(docs, text), sort)),
);

/** Ticked rows of the documents screen, or else the selected row. */
export const selectDocumentsForAction = createSelector(
  [
    selectArchiveDocuments,
    ({ documents }: RootState) => documents.idsOfSelectedLocalDocuments,
    ({ documents }: RootState) => documents.selectedDocumentId[ARCHIVE],
  ],
  ({ docs }, ticked, selected): DocumentList => chosenRows(docs, ticked, selected),
);

/** Archive files in the panel that adds documents to the tab `route`. */
export const selectPanelDocuments = createSelector(
  [
    ({ documents }: RootState) => documents.localDocuments,
    ({ documents }: RootState) => documents.searchStrOnPanel,
    sortOf,
  ],
  (docs, text, sort) => shown(named(sorted(docs, sort), text)),
);

/** Whether results are packed into archives, so that the packed files are not listed separately. */
export const isBundled = ({ operations, settings }: RunSnapshot): boolean =>
  Boolean(
    operations.archiving ||
    settings.separateArchivesForSignResults ||
    (operations.sign && operations.encrypt && settings.signType === 'detached'),
  );

/**
 * Returns the power of attorney and its signatures if they must be sent along with the `chosen` results. Archives already contain
 * these files, and beside encrypted results they would be sent unencrypted.
 */
export function powerOfAttorneyFor(
  chosen: DocumentList,
  order: RunSnapshot,
  results: DocumentList = NONE,
): DocumentList {
  const isSigned = chosen.some(({ isFinal, signProps }) => isFinal && signProps);
  if (!isSigned || order.operations.encrypt || isBundled(order)) return NONE;
  const copies = results.filter(({ isMCHD }) => isMCHD);
  // Each folder with results has its own copies of the same files.
  return copies.filter(({ dirname }) => dirname === copies[0]!.dirname);
}

/** Default order of results. */
export const BY_NAME: SortParams = { sortBy: 'name', sortDirection: 'ASC' };

/** Rows of a result tab: results, and files that are still to be processed. */
export const selectProcessedDocuments = createSelector(
  [
    ({ documents }: RootState, route: string) => documents.processedFiles[route] ?? NONE,
    ({ documents }: RootState, route: string) => documents.runs[route]?.order,
    ({ documents }: RootState, route: string) => documents.processingLine[route]?.isArchivingSuccessfull,
    ({ documents }: RootState, route: string) => documents.showAllFiles[route],
    ({ documents }: RootState, route: string) => documents.showMCHDFiles[route],
    sortOf,
  ],
  (stored, order, hasArchive, isAllShown, isAttorneyShown, sort = BY_NAME) => {
    // `stored` ends with the archive and its copy, if there is one. If archiving failed, nothing is listed, because the
    // intermediate files are deleted with the tab.
    if (!isAllShown && order?.operations.archiving) {
      return shown(hasArchive ? stored.slice(stored.at(-1)?.isCopy ? -2 : -1) : NONE);
    }
    const isInside = order !== undefined && isBundled(order);
    const isWanted = ({ isFinal, isMCHD }: DocumentFileEntry): boolean => {
      if (isMCHD && !isAttorneyShown && !isInside) return false;
      return isAllShown || Boolean(isFinal) || Boolean(isMCHD && (isAttorneyShown || !isInside));
    };
    return shown(getArrayOfObjectsWithUniqueKey('path', sorted(stored, sort).filter(isWanted)));
  },
);
