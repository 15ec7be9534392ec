/*
 * Answers requests that change or check letters: flags, moves, deletion, copies on the server,
 * S/MIME checks and saving to a file. The work itself is done by the modules in `mail/letters`;
 * the handlers add the context for error texts and decide whether errors go into the result or
 * beside it. Moving to the server and back share two functions, one for letters and one for
 * threads, which take the direction as a `Way`. The S/MIME check keeps state between calls in
 * `settled`, so that a later call can wait for revocation data requested by an earlier one.
 */
import { forceRevocationRefresh, trackPendingRevocation } from '../../../../platform/crypto';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg, ErrorContext } from '../../../types/errors';
import type { MessageRef } from '../../../types/mailRequests';
import type { LetterPlaceResult, ThreadsPlaceResult } from '../../../types/mailResults';
import type { LetterFunctions, WorkerHandlers } from '../../../types/messages';
import { deleteMessageFromBasket } from '../../mail/letters/deleteMessage';
import {
  appendMessagesToServer,
  changeThreads,
  removeMessagesFromServer,
  type PlaceChange,
} from '../../mail/letters/serverCopies';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from '../../mail/letters/moveMessages';
import { saveFlags } from '../../mail/letters/saveFlags';
import { saveMessageToFile } from '../../mail/letters/saveMessageToFile';
import { CHECKING, verifyAndDecryptSmimeMessage } from '../../mail/letters/verifyAndDecryptSmimeMessage';
import { failure, messageOf } from '../../failure';
import { reportAll, resultOf } from '../../report';
import { dataBase } from '../../singletons';
import { sendMessageToRenderer } from '../../channel/workerMessages';

const service = SECTION.mail;

const MOVING: ErrorContext = { service, operation: 'Перемещение письма' };
const DELETING: ErrorContext = { service, operation: 'Удаление писем из корзины' };
const BETWEEN_ACCOUNTS: ErrorContext = { service, operation: 'Перемещение писем между аккаунтами' };

/** Settings for moving letters from this device to the server and back: the function to call, and texts for errors. */
const TO_SERVER = {
  change: appendMessagesToServer,
  about: { service, operation: 'Сохранение сообщения на сервер' },
  title: 'Не удалось сохранить сообщение на сервер',
  missing: {
    title: 'Ошибка при добавлении сообщения на сервер',
    text: 'Сообщение для добавления не найдено',
  },
};
const TO_DEVICE = {
  change: removeMessagesFromServer,
  about: { service, operation: 'Удаление сообщения с сервера' },
  title: 'Не удалось удалить сообщения с сервера',
  missing: { title: 'Ошибка при удалении сообщения с сервера', text: 'Сообщение для удаления не найдено' },
};

/**
 * One direction of the move. `title` is used only for threads and `missing` only for single
 * letters.
 */
interface Way {
  readonly change: PlaceChange;
  readonly about: ErrorContext;
  readonly title: string;
  /**
   * Stands in as the result of a letter that is not found in the database.
   */
  readonly missing: ErrorMsg;
}

/**
 * Returns one result per requested letter, in the order of the request. With letters 5, 6 and 7,
 * of which 6 is not found, `change` gets [5, 7], and the answer has three entries with `notFound`
 * in the middle.
 */
async function changeLetters({ change, about, missing }: Way, letters: readonly MessageRef[]) {
  const places = dataBase.getMessagePlaces(letters.map(({ id }) => id));
  const ids = letters.map(({ id, messageId, ...place }) => {
    // The places are read for all letters at once. Only a letter that is missing there and has a
    // `messageId` costs a second lookup, which may find it under another id.
    if (places.has(id) || !messageId) return places.get(id)?.id;
    return dataBase.getPreviewById(id, { messageId, ...place })?.id;
  });
  const found = ids.filter((id) => id !== undefined);
  const results = await change(found);
  // Pairs ids and results by index, so `change` must return one result per id in the same order.
  // If two requested letters lead to the same id, both get the result stored last.
  const byId = new Map(found.map((id, index) => [id, results[index]!]));
  const notFound: LetterPlaceResult = { status: false, suberrors: [failure(missing)] };
  // Errors belong to the result of each letter. As errors of the whole call, they would reject it, and the window would not learn
  // which letters were changed.
  return {
    result: ids.map((id) => {
      const result = id === undefined ? notFound : byId.get(id)!;
      return { ...result, suberrors: reportAll(result.suberrors, about) };
    }),
  };
}

/**
 * Unlike `changeLetters`, this gives one result for all threads together, so the errors are
 * returned as errors of the call.
 */
async function changeConversations({ change, about, title }: Way, threadIds: readonly number[]) {
  const { data, errorMsgs = [] } = await resultOf({ ...about, title }, () =>
    changeThreads(change, threadIds),
  );
  // If the work throws, this replaces the missing result, and the errors from `resultOf` take the
  // place of `suberrors`.
  const nothing: ThreadsPlaceResult = { status: false, messagesChanged: 0, suberrors: errorMsgs };
  return { result: data ?? nothing, errorMsgs: reportAll((data ?? nothing).suberrors, about) };
}

/**
 * Letters that were checked without waiting for a slow CA, by letter id. The promise resolves when the requests for the missing
 * revocation data have ended, even if they have failed.
 */
const settled = new Map<number, Promise<unknown>>();

export const letterFunctions: WorkerHandlers<LetterFunctions> = {
  // Errors are not logged: the flags are stored on this device, and the next sync sends them if the server was unreachable.
  processFlagChanges: async (changes) => {
    const { status, errorMsgs } = await saveFlags(changes);
    const operation = 'Обновление флагов сообщения';
    // The errors sit inside `result`, so the call does not reject and the caller still gets the
    // status. `service` and `operation` come after the spread and replace values the record
    // already had.
    return {
      result: { data: status, errorMsgs: errorMsgs.map((record) => ({ ...record, service, operation })) },
    };
  },

  movingMessagesToFolders: async (request) => {
    const { data, errorMsgs = [] } = await resultOf(MOVING, () => movingMessagesToFolders(request));
    return { result: { data, errorMsgs } };
  },

  moveMessagesBetweenAccounts: async (request) => {
    const about = {
      title: 'Произошла ошибка при перемещении писем.',
      functionName: 'moveMessagesBetweenAccountsImpl',
      service,
      operation: 'Перемещение писем',
    };
    const { data = [], errorMsgs = [] } = await resultOf(about, () =>
      moveMessagesToAnotherAccount(request).catch((cause: unknown) => {
        // The new error carries the text found by `messageOf` and keeps the original as `cause`.
        throw new Error(messageOf(cause), { cause });
      }),
    );
    // Adds the errors of single letters to an error of the whole move, so the caller finds both in
    // one list.
    errorMsgs.push(
      ...reportAll(
        data.flatMap(({ suberrors }) => suberrors),
        BETWEEN_ACCOUNTS,
      ),
    );
    // The same list is both sent to the window as a global message and returned in the result.
    if (errorMsgs.length > 0) sendMessageToRenderer('globalErrors', { errorMsgs });
    return { result: { data, errorMsgs } };
  },

  deleteMessage: async (request) => {
    const { data, errorMsgs } = await resultOf(DELETING, () => deleteMessageFromBasket(request));
    if (!data) return { result: { errorMsgs } };
    const failures = reportAll(data.suberrors, DELETING);
    // The errors move from `suberrors` to `errorMsgs`. The emptied list keeps the caller from
    // finding them twice.
    return { result: { data: { ...data, suberrors: [] }, errorMsgs: failures } };
  },

  appendMessagesToServer: (letters) => changeLetters(TO_SERVER, letters),
  removeMessagesFromServer: (letters) => changeLetters(TO_DEVICE, letters),
  appendThreadsToServer: (threadIds) => changeConversations(TO_SERVER, threadIds),
  removeThreadsFromServer: (threadIds) => changeConversations(TO_DEVICE, threadIds),
  verifyDecryptSmimeMessage: async ({ isAsked, isPatient, ...letter }) => ({
    result: await resultOf(CHECKING, async () => {
      if (isAsked) forceRevocationRefresh();
      // Must come before the check, so that the check can use revocation data that has arrived
      // meanwhile. Without an entry for this letter there is nothing to wait for, and the check
      // starts at once.
      if (isPatient) await settled.get(letter.id);
      const checked = await trackPendingRevocation(() => verifyAndDecryptSmimeMessage(letter));
      const { result, isPreliminary } = checked;
      // A preliminary result leaves a promise for the next patient call, and a final one removes
      // it. The promise is read through `checked`, because `settled` alone is the map. If the
      // check throws, the old entry stays.
      if (isPreliminary) settled.set(letter.id, checked.settled);
      else settled.delete(letter.id);
      return { ...result, isPreliminary };
    }),
  }),
  saveMessageToFile: async (request) => ({
    result: await resultOf({ service, operation: 'Сохранение письма' }, () => saveMessageToFile(request)),
  }),
};
