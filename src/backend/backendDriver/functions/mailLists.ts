/*
 * Reads lists, counts and single letters from the database for the window. Small helpers wrap the
 * queries in `resultOf` and supply a value of the right shape when one fails: an empty list, zero
 * counts or an undefined letter, with the errors beside it. Handlers choose the query and complete
 * the error title. Those that call `dataBase` without a helper pass a failure on to the caller as
 * a rejected or throwing call.
 */
import { SECTION } from '../../../constants/sections';
import type { PreviewPageRequest } from '../../../types/letterLists';
import type { StoredPreview } from '../../../types/messagePreview';
import type { ItemCounts } from '../../../types/mailResults';
import type { MailListFunctions, WorkerHandlers } from '../../../types/messages';
import { failure } from '../../failure';
import { getAttachments, listAttachments } from '../../mail/letters/attachments';
import { resultOf } from '../../report';
import { dataBase } from '../../singletons';

const service = SECTION.mail;

const LISTING = 'Получение списка сообщений';
const COUNTING = 'Получение числа сообщений в списке';
const OPENING = 'Открытие сообщений';

/**
 * Completes an error title with the place that was read. A missing folder id, or 0, stands for all
 * messages, and the account is then left out of the text.
 */
const folderInWords = ({
  accountId,
  folderId,
}: Pick<PreviewPageRequest, 'accountId' | 'folderId'>): string =>
  folderId ? `папки с ID ${folderId} для аккаунта с ID ${accountId}` : 'всех сообщений';

/**
 * Runs a synchronous query. On failure the caller gets an empty list, so only `errorMsgs` tells a
 * failed query from a folder without letters.
 */
const listOf = async <T>(list: string, work: () => T[], operation = LISTING) => {
  const title = `Ошибка получения списка ${list}`;
  const { data = [], errorMsgs } = await resultOf({ title, service, operation }, work);
  return { result: data, errorMsgs };
};

/**
 * Both counts come from one piece of work, so if either query throws, both are given as 0.
 */
const countsOf = async (title: string, work: () => ItemCounts, operation = COUNTING) => {
  const about = { title, service, operation };
  const { data = { total: 0, unread: 0 }, errorMsgs } = await resultOf(about, work);
  return { result: data, errorMsgs };
};

const letter = async (previewId: number) => {
  const title = `Ошибка получения сообщени с идентификатором ${previewId}`;
  const { data, errorMsgs } = await resultOf({ title, service, operation: OPENING }, () => {
    const found = dataBase.getPreviewById(previewId);
    if (found) return found;
    // A missing row does not make the query fail, so it is turned into an error here. `resultOf`
    // catches it, and the caller gets an undefined result with an explanation.
    throw failure({
      title: 'Ошибка при получении сообщения',
      text: 'Запрос не вернул данных',
      service,
      operation: 'Просмотр сообщений',
    });
  });
  return { result: data, errorMsgs };
};

/**
 * `read` is a parameter, so the query can vary while the title and the empty fallback stay the
 * same.
 */
const conversation = async (threadId: number, read: (threadId: number) => StoredPreview[]) => {
  const title = `Ошибка получения сообщени из цепочки с идентификатором ${threadId}`;
  const { data = [], errorMsgs } = await resultOf({ title, service, operation: OPENING }, () =>
    read(threadId),
  );
  return { result: data, errorMsgs };
};

/** Reads items one after another. If one fails, its error is added to the result, and the next ones are still read. */
async function eachOf<Id, T>(
  ids: readonly Id[],
  read: (id: Id) => Promise<{ readonly result: T[]; readonly errorMsgs?: readonly object[] }>,
) {
  const answers = [];
  // Waiting inside the loop keeps the results in the order of the ids. `read` must return its
  // errors rather than throw, since a throw would end the loop.
  for (const id of ids) answers.push(await read(id));
  const errorMsgs = answers.flatMap((answer) => answer.errorMsgs ?? []);
  // For ids 4, 5 and 6, where 5 is not found, `result` holds two letters and `errorMsgs` one
  // error. Without errors the key is left out entirely, so its presence alone means that something
  // failed.
  return { result: answers.flatMap(({ result }) => result), ...(errorMsgs.length > 0 && { errorMsgs }) };
}

const SAVED = 'сохранённых сообщений';
const SAVED_COUNT = 'Ошибка получения числа элементов списка сохранённых сообщений';

export const mailListFunctions: WorkerHandlers<MailListFunctions> = {
  getMessages: (request) => listOf(folderInWords(request), () => dataBase.getMessages(request)),
  getThreads: (request) => listOf(folderInWords(request), () => dataBase.getThreads(request)),
  // `offset` and `count` are passed by position, and whatever else the request holds goes to the
  // query as one object.
  getLocalMessages: ({ offset, count, ...wanted }) =>
    listOf(SAVED, () => dataBase.getLocalMessages(offset, count, wanted)),
  // `hideReports` is optional for the caller; if it is missing, `Boolean` makes it `false`, and
  // reports are not hidden.
  getLocalThreads: ({ hideReports, offset, count, ...wanted }) =>
    listOf(SAVED, () => dataBase.getLocalThreads(Boolean(hideReports), offset, count, wanted)),
  getReports: ({ accountId, offset, count, ...wanted }) =>
    listOf(
      'уведомлений',
      () => dataBase.getReports(accountId, offset, count, wanted),
      'Получение списка уведомлений',
    ),

  getMessagesCount: (request) => {
    const { accountId, folderId, hideReports } = request;
    // Mind the order of arguments: the query for the total takes the report flag first, and the
    // one for unread letters takes it last.
    return countsOf(`Ошибка получения числа сообщений в списке ${folderInWords(request)}`, () => ({
      total: dataBase.getMessagesCount(Boolean(hideReports), accountId, folderId),
      unread: dataBase.getMessagesUnread(accountId, folderId, Boolean(hideReports)),
    }));
  },
  getThreadsCount: (request) => {
    const { accountId, folderId, hideReports } = request;
    return countsOf(`Ошибка получения числа сообщений в списке ${folderInWords(request)}`, () => ({
      total: dataBase.getThreadsCount(Boolean(hideReports), accountId, folderId),
      unread: dataBase.getThreadsUnread(accountId, folderId),
    }));
  },
  // No query is made for unread letters here; the 0 only completes the shape of the counts.
  getLocalMessagesCount: () =>
    countsOf(SAVED_COUNT, () => ({ total: dataBase.getLocalMessagesCount(), unread: 0 })),
  getLocalThreadsCount: () =>
    countsOf(SAVED_COUNT, () => ({ total: dataBase.getLocalThreadsCount(), unread: 0 })),
  getReportsCount: ({ params: { accountId } }) =>
    countsOf(
      `Ошибка получения числа уведомлений для аккаунта с ID ${accountId}`,
      () => ({ total: dataBase.getReportsCount(accountId), unread: dataBase.getReportsUnread(accountId) }),
      'Получение числа уведомлений в списке',
    ),
  getMailCounts: ({ accountId, hideReports }) => ({
    result: dataBase.getMailCounts(accountId, hideReports),
  }),

  getFilteredPreview: async (request) => ({ result: await dataBase.getFilteredPreviewQuery(request) }),
  getFilteredPreviewCount: async (request) => ({
    result: await dataBase.getFilteredPreviewCountQuery(request),
  }),

  getMessageThreadById: (threadId) => conversation(threadId, (id) => dataBase.getThreadById(id)),
  // Reads the letters of all given threads with one query, so a failure empties the whole list and
  // not just one thread.
  getMessagesThreadsById: (threadIds) =>
    listOf('сообщений из цепочек', () => dataBase.getCopiesOfThreads(threadIds), OPENING),
  getMessageById: letter,
  getMessagesByIds: (previewIds) =>
    eachOf(previewIds, async (previewId) => {
      const { result, errorMsgs } = await letter(previewId);
      // Wraps the single letter in a list for `eachOf`. A letter that was not found becomes an
      // empty list and leaves no gap in the joined result.
      return { result: result ? [result] : [], errorMsgs };
    }),
  getMessageContentById: async (previewId) => ({
    result: await dataBase.getMessageContentByIdQuery(previewId),
  }),
  getAttachments: async (previewId) => ({ result: await getAttachments(previewId) }),
  listAttachments: async (previewId) => ({ result: await listAttachments(previewId) }),
  // The outcome of `resultOf` is returned whole as `result`, so errors are found inside it. If no
  // letter matches, the lookup itself does not count as an error here.
  getUpdatedPreview: async ({ previewId, ...place }) => ({
    result: await resultOf(
      {
        title: 'Не удалось обновить данные письма',
        functionName: 'getUpdatedPreview',
        service,
        operation: 'Обновление данных письма',
      },
      () => dataBase.getPreviewById(previewId, place),
    ),
  }),
  // Returns only the letters for which a moved copy was found, because `flatMap` drops the empty
  // lists. The answer can thus be shorter than the request, and each entry carries the `previewId`
  // that was asked for, so the caller can match them.
  findMovedLetters: (letters) => ({
    result: letters.flatMap(({ previewId, ...letter }) => {
      const preview = dataBase.getMovedLetter({ id: previewId, ...letter });
      return preview ? { previewId, preview } : [];
    }),
  }),

  getAllMailFolders: async (accountId) => ({ result: await dataBase.getAllMailFoldersQuery(accountId) }),
  containsArchivedMessages: (accountId) => ({ result: dataBase.containsArchivedMessages(accountId) }),
  clearDecryptedAttachesCache: async () => {
    // Waits for the cache to be cleared before answering, so a failure rejects the call. There is
    // no value to return on success.
    await dataBase.clearDecryptedAttachesCache();
    return {};
  },
};
