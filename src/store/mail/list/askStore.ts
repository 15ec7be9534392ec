/*
 * Turns the description of a mail list into one backend request, either for a span of its rows or
 * for their number. Both functions decide in the same order: a search comes before the list
 * itself, then the two virtual lists, and folders and all mail come last. They must keep choosing
 * alike, or the number would describe other rows than those that are read.
 */
import { FolderSubtype } from '../../../constants/mailFlags';
import type { ThreadPreview } from '../../../types/letterLists';
import type { StoredPreview } from '../../../types/messagePreview';
import { invokeBackend } from '../../requests/invokeBackend';
import type { ListKey } from '../messagesState';
import type { ListQuestion } from './listQuestion';

const LOCAL: ListKey = `virtual.${FolderSubtype.localMail}`;
const REPORTS: ListKey = `virtual.${FolderSubtype.reports}`;

/** Nothing for all mail. */
const placeOf = ({ list, accountId }: ListQuestion) =>
  list.startsWith('folder.') ? { accountId, folderId: Number(list.slice('folder.'.length)) } : {};

/** Without reports each letter has a row of its own. */
const showsThreads = ({ isGrouped, hideReports }: ListQuestion): boolean => isGrouped && !hideReports;

/** The rows from one place to another, both included; fewer at the end of the list. */
export function askRows(
  question: ListQuestion,
  startIndex: number,
  stopIndex: number,
): Promise<readonly (StoredPreview | ThreadPreview)[]> {
  const { list, accountId, isGrouped, hideReports, order, search } = question;
  // Both ends are included, so rows 60 to 119 give offset 60 and count 60.
  const page = { offset: startIndex, count: stopIndex - startIndex + 1 };
  // A search takes the two indexes as they are, without offset and count.
  if (search) return invokeBackend('getFilteredPreview', { ...search, startIndex, stopIndex, ...order });
  if (list === LOCAL) return invokeBackend(isGrouped ? 'getLocalThreads' : 'getLocalMessages', page);
  if (list === REPORTS) return invokeBackend('getReports', { accountId, ...page });
  const request = { ...page, ...placeOf(question), ...order };
  return showsThreads(question)
    ? invokeBackend('getThreads', request)
    : invokeBackend('getMessages', { ...request, hideReports });
}

/** How many rows there are. */
export async function askCount(question: ListQuestion): Promise<number> {
  const { list, accountId, isGrouped, hideReports, search } = question;
  if (search) return invokeBackend('getFilteredPreviewCount', search);
  const counts = await (() => {
    if (list === LOCAL) return invokeBackend(isGrouped ? 'getLocalThreadsCount' : 'getLocalMessagesCount');
    if (list === REPORTS) return invokeBackend('getReportsCount', { params: { accountId } });
    // The same test as for the rows, so conversations are never counted as single letters.
    const name = showsThreads(question) ? 'getThreadsCount' : 'getMessagesCount';
    return invokeBackend(name, { ...placeOf(question), hideReports });
  })();
  // Only a search has a bare number as its answer; here the number is in `total`.
  return counts.total;
}
