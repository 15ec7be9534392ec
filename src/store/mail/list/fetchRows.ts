import type {
  FilteredPreviewRequest,
  PreviewPageRequest,
  RowsWanted,
  ThreadPreview,
} from '../../../types/letterLists';
import type { StoredPreview } from '../../../types/messagePreview';
import { invokeBackend } from '../../requests/invokeBackend';
import { REPORTS, SAVED } from '../messagesState';
import { hidesReports, type ListQuery, showsThreads } from './listQuery';

/** The folder that a list shows; empty for all mail. */
const placeOf = ({ list, accountId }: ListQuery) =>
  list.startsWith('folder.') ? { accountId, folderId: Number(list.slice('folder.'.length)) } : {};

type Rows = Promise<readonly (StoredPreview | ThreadPreview)[]>;

/** Reads the rows between two indexes, both included; returns fewer at the end of the list. */
export const fetchRows = (
  question: ListQuery,
  startIndex: number,
  stopIndex: number,
  wanted?: Pick<RowsWanted, 'isBrief'>,
): Rows =>
  question.search
    ? ask(question, { ...wanted, startIndex, stopIndex })
    : ask(question, { ...wanted, offset: startIndex, count: stopIndex - startIndex + 1 });

/** Reads the given rows, or the whole list, with little more than their ids. */
export const fetchBriefRows = (question: ListQuery, wanted?: Pick<RowsWanted, 'ids' | 'threadIds'>): Rows =>
  ask(question, { ...wanted, isBrief: true });

/** Reads the rows of these letters or conversations, in the order of the list. */
export const fetchRowsOf = (question: ListQuery, wanted: Pick<RowsWanted, 'ids' | 'threadIds'>): Rows =>
  ask(question, wanted);

function ask(
  question: ListQuery,
  page: RowsWanted &
    Pick<FilteredPreviewRequest, 'startIndex' | 'stopIndex'> &
    Pick<PreviewPageRequest, 'offset' | 'count'>,
): Rows {
  const { list, accountId, order, search } = question;
  if (search) return invokeBackend('getFilteredPreview', { ...search, ...page, ...order });
  const isGrouped = showsThreads(question);
  if (list === SAVED) return invokeBackend(isGrouped ? 'getLocalThreads' : 'getLocalMessages', page);
  if (list === REPORTS) return invokeBackend('getReports', { accountId, ...page });
  const request = { ...page, ...placeOf(question), ...order };
  return isGrouped
    ? invokeBackend('getThreads', request)
    : invokeBackend('getMessages', { ...request, hideReports: hidesReports(question) });
}

export async function fetchRowCount(question: ListQuery): Promise<number> {
  const { list, accountId, search } = question;
  if (search) return invokeBackend('getFilteredPreviewCount', search);
  const isGrouped = showsThreads(question);
  const counts = await (() => {
    if (list === SAVED) return invokeBackend(isGrouped ? 'getLocalThreadsCount' : 'getLocalMessagesCount');
    if (list === REPORTS) return invokeBackend('getReportsCount', { params: { accountId } });
    const name = isGrouped ? 'getThreadsCount' : 'getMessagesCount';
    return invokeBackend(name, { ...placeOf(question), hideReports: hidesReports(question) });
  })();
  return counts.total;
}
