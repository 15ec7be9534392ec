import { createSelector } from '@reduxjs/toolkit';
import { textFinder } from '../../shared/text/foldText';
import { getArrayOfObjectsWithUniqueKey, sortList } from '../../shared/lists';
import type { DocumentFileEntry } from '../../types/documents';
import { chosenRows } from '../chosenRows';
import type { RootState } from '../state';
import type { SortParams } from '../user/userState';
import type { DocumentList, DocumentsState } from './documentsState';
import type { RunSnapshot } from './run/run';

/** What the lists of the documents screens show, in the order of the screen. */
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

/** The files of a tab that works on files. */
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

/** The order of the documents screen: the newest first until the user wants another one. */
export const selectArchiveSort = ({ documents, user }: RootState): SortParams => {
  const view = documents.departmentToDisplay;
  const wanted = user.sortParams[ARCHIVE];
  return wanted && (ONLY_IN[wanted.sortBy] ?? view) === view ? wanted : NEWEST_FIRST[view];
};

/** The archive, or the attachments of the letters. */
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

/** What is ticked on the documents screen, or else its current row. */
export const selectDocumentsForAction = createSelector(
  [
    selectArchiveDocuments,
    ({ documents }: RootState) => documents.idsOfSelectedLocalDocuments,
    ({ documents }: RootState) => documents.selectedDocumentId[ARCHIVE],
  ],
  ({ docs }, ticked, selected): DocumentList => chosenRows(docs, ticked, selected),
);

/** The archive as the panel lists it that adds documents to the tab of `route`. */
export const selectPanelDocuments = createSelector(
  [
    ({ documents }: RootState) => documents.localDocuments,
    ({ documents }: RootState) => documents.searchStrOnPanel,
    sortOf,
  ],
  (docs, text, sort) => shown(named(sorted(docs, sort), text)),
);

/** The results are packed together: what went into an archive is not listed beside it. */
export const isBundled = ({ operations, settings }: RunSnapshot): boolean =>
  Boolean(
    operations.archiving ||
    settings.separateArchivesForSignResults ||
    (operations.sign && operations.encrypt && settings.signType === 'detached'),
  );

/** How results are listed until the user wants another order. */
export const BY_NAME: SortParams = { sortBy: 'name', sortDirection: 'ASC' };

/** What a result tab lists: files that still wait, and results. */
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
    // The archive came last, whatever the order on the screen. When it failed, what should be in it goes with the tab.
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
