/*
 * Answers the window's requests about contacts: vCard import and export, photos, table columns,
 * LDAP, and CardDAV accounts and contacts. Handlers give their work to `answering`, which runs it
 * through `reporting` with a title, a text and an operation, so that a failure rejects the call
 * with an error record. Two handlers differ: the column settings return their errors inside the
 * result, and deletion collects the errors of single contacts. To sync or save, a handler first
 * looks up the stored account and then hands it to the functions that talk to the server.
 */
import { SyncOrder } from '../../../constants/addressBooks';
import { type Section, SECTION } from '../../../constants/sections';
import { contactRowId } from '../../../shared/contacts/contactIds';
import { tallyContacts } from '../../../shared/text/format';
import { getArrayOfObjectsWithUniqueKey } from '../../../shared/lists';
import type { CardDavAccount, VCardImportResult } from '../../../types/contacts';
import type { ErrorMsg } from '../../../types/errors';
import type { Answer, ContactWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import {
  deleteCardDavContact,
  saveNewContactToCardDav,
  updateContactToCardDav,
} from '../../contacts/cardDav/saveToCardDav';
import { openAccount, synchronizeFromCardDav } from '../../contacts/cardDav/synchronizeFromCardDav';
import { exportContacts } from '../../contacts/exportContacts';
import { getContactPhoto } from '../../contacts/getContactPhoto';
import { vCardToLocalContacts } from '../../contacts/importContacts';
import { failure } from '../../failure';
import { logger } from '../../journal';
import { reporting, resultOf } from '../../report';
import { dataBase } from '../../singletons';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { limitConcurrency } from '../../concurrency';

const service = SECTION.contacts;
/** Number of contacts that are deleted from a CardDAV server at the same time. Each one needs its own request. */
const DELETED_AT_ONCE = 6;

/** Returns the result of `work`. If it fails, the text of the error begins with `text`. */
const answering = async <T>(
  [title, text, operation]: readonly [title: string, text: string, operation: string],
  work: () => T | Promise<T>,
): Promise<Answer<T>> => ({
  result: await reporting({ title, functionName: text, service, operation }, work),
});

/**
 * The order matters in these tuples, because `answering` takes title, text and operation by
 * position. `as const` keeps the length of three in the type; a plain array of strings would not
 * match the parameter. Saving a new account and modifying a stored one share this tuple.
 */
const SAVING_ACCOUNT = [
  'Ошибка сохранения аккаунта cardDav',
  'Не удалось сохранить парамерты подключения',
  'Сохранение контатков',
] as const;
const READING_ACCOUNTS = [
  'Ошибка чтения аккаунтов cardDav',
  'Не удалось прочитать парамерты подключения',
  'Чтение контатков',
] as const;
const DELETING_ACCOUNT = [
  'Ошибка удаления аккаунта cardDav',
  'Не удалось удалить парамерты подключения',
  'Удаление контатков',
] as const;
const READING = [
  'Ошибка чтения контактов cardDav',
  'Не удалось прочитать контакты cardDav',
  'Чтение контатков',
] as const;
const MOVING_TO_BASKET = [
  'Ошибка изменения контактов cardDav',
  'Не удалось обновить контакты cardDav',
  'Удаление и восстановление контатков из корзины',
] as const;

const DOWNLOADING = [
  'Ошибка синхронизации аккаунта cardDav',
  'Не удалось выполнить синхронизацию',
  'Синхронизация контатков',
] as const;
const SAVING = [
  'Ошибка изменения контактов cardDav',
  'Не удалось сохранить контакты cardDav',
  'Добавление нового контакта cardDav',
] as const;
const DELETING = [
  'Ошибка удаления контактов cardDav',
  'Не удалось удалить контакт cardDav',
  'Удаление контатков cardDav',
] as const;

/**
 * The second element ends up as `functionName`. Here it is the name of a function, while the
 * tuples above put a readable phrase there.
 */
const IMPORTING = ['Не удалось импортировать контакт', 'vCardToLocalContacts', 'Импорт контактов'] as const;

const READING_PHOTO = [
  'Не удалось прочитать фотографию контакта',
  'getContactPhoto',
  'Получение контактов',
] as const;

export const contactFunctions: WorkerHandlers<ContactWorkerFunctions> = {
  readVCardFile: ({ path, id, fullRoute }) =>
    answering(IMPORTING, async () => {
      const data = await vCardToLocalContacts(path, id);
      // An import started from a route under `/contacts` is reported under contacts, and one from
      // another route under mail.
      const notice = importNotice(data, fullRoute.startsWith('/contacts') ? service : 'Почта');
      // The notice travels in `errorMsgs` although the import has succeeded, so the counts reach
      // the caller together with the data. It is logged only if at least one contact was imported.
      if (data.numberImportContactSuccess > 0) logger.info(notice);
      return { data, errorMsgs: [notice] };
    }),

  writeVCardFile: (order) => {
    // The comparison with `undefined` means that a book with id 0 still counts as a book. Only the
    // texts depend on this; the order is passed on unchanged.
    const isBook = order.bookId !== undefined;
    const title = `Не удалось экспортировать ${isBook ? 'адресную книгу' : 'контакты'}`;
    const operation = `Экспорт ${isBook ? 'адресной книги' : 'контакта'}`;
    return answering([title, 'exportContacts', operation], () => exportContacts(order));
  },

  getContactPhoto: (id) => answering(READING_PHOTO, () => getContactPhoto(id) ?? null),

  saveContactsColumnsSettings: async (columns) => {
    const place = { service, operation: 'Сохранение настроек таблицы в БД' };
    // `resultOf` hands errors back as data, so a failed save does not reject the call. The caller
    // has to look for `errorMsgs` inside `result`.
    return { result: await resultOf(place, () => dataBase.setContactsColumnsSettings(columns)) };
  },

  fetchLdap: (profile) =>
    answering(['Не удалось подключиться к LDAP', '', 'LDAP'], async () => {
      // Importing inside the work means that this module does not load the LDAP code at start, and
      // that a failure to load it is reported like a failed connection.
      const { synchronizeWithLdap } = await import('../../contacts/ldap/synchronizeWithLdap');
      // Each error that the sync passes to this callback goes to the window at once as a separate
      // message, without waiting for the answer.
      return synchronizeWithLdap(profile, (record) =>
        sendMessageToRenderer('globalErrors', { errorMsgs: [record] }),
      );
    }),

  getCardDavAccounts: () => answering(READING_ACCOUNTS, () => dataBase.getCardDavAccounts()),
  saveCardDavAccount: (account) => answering(SAVING_ACCOUNT, () => dataBase.saveCardDavAccount(account)),
  modifyCardDavAccount: (account) => answering(SAVING_ACCOUNT, () => dataBase.modifyCardDavAccount(account)),
  deleteCardDavAccount: (id) => answering(DELETING_ACCOUNT, () => dataBase.deleteCardDavAccount(id)),

  syncCardDavAccount: (id) =>
    answering(DOWNLOADING, async (): Promise<true> => {
      const account = dataBase.getCardDavAccount(id);
      // An upload-only account is refused before the sync starts. The throw becomes the error of
      // this call, so `true` means that the download has ended.
      if (account.syncOrder === SyncOrder.upLoad) throw onlySends(account);
      await synchronizeFromCardDav(account);
      return true;
    }),

  saveCardDavContact: ({ contact, addrBookId, editMode, isOwnId }) =>
    answering(SAVING, () => {
      // For a new contact, the account comes from the address book that was chosen. `isOwnId`
      // matters only on this path.
      if (!editMode) return saveNewContactToCardDav(dataBase.getCardDavAccount(addrBookId), contact, isOwnId);
      const id = contactRowId(contact.id ?? '');
      // If a positive row id finds no stored contact, for example because it was deleted while
      // being edited, the answer is 0 and nothing is sent to the server.
      if (id > 0 && !dataBase.getCardDavContactAsLdapContact(id)) return 0;
      // Use the account of the contact, which may not be the address book that is shown.
      const { cdAccountId } = dataBase.getCardDavContact(id);
      return updateContactToCardDav(dataBase.getCardDavAccount(cdAccountId!), contact);
    }),

  deletecardDavContact: async (ids) => {
    // Keeps what `openAccount` returned for each account id. Deleting 50 contacts of one account
    // opens it once, not 50 times. The map lives as long as this call, so the next deletion opens
    // its accounts anew.
    const books = new Map<number, ReturnType<typeof openAccount>>();
    // There is no `await` between the check and the `set`, so deletions that run at the same time
    // cannot both open the same account.
    const open: typeof openAccount = (account) => {
      if (!books.has(account.id)) books.set(account.id, openAccount(account));
      return books.get(account.id)!;
    };
    // Turns each outcome into a list: empty on success, one error on failure. Otherwise
    // `Promise.all` would reject at the first failure, and the errors of the other contacts would
    // be lost.
    const remove = limitConcurrency(DELETED_AT_ONCE, (id: number) =>
      answering(DELETING, () => deleteCardDavContact(id, open)).then(
        () => [],
        (error: ErrorMsg) => [error],
      ),
    );
    // Drops ids without a positive row number, and the set drops duplicates, so a row listed twice
    // is deleted once. If nothing is left, no request is sent and the answer is `true`.
    const rows = new Set(ids.map(contactRowId).filter((row) => row > 0));
    const failures = (await Promise.all([...rows].map(remove))).flat();
    // If a server rejects hundreds of contacts for the same reason, return that error once.
    const errorMsgs = getArrayOfObjectsWithUniqueKey('text', failures);
    // A single failure replaces `result` with the errors, even if other contacts were deleted.
    return errorMsgs.length > 0 ? { errorMsgs } : { result: true };
  },

  getCardDavContacts: () => answering(READING, () => dataBase.getAllCardDavContactsAsLdapContacts()),
  cardDavContactsChangeBasketState: (contacts) =>
    answering(MOVING_TO_BASKET, () => dataBase.cardDavContactsChangeBasketState(contacts)),
};

function importNotice(
  { numberImportContactSuccess, numberImportContactTotal, arrMatchedMails }: VCardImportResult,
  section: Section,
): ErrorMsg {
  const title = `${tallyContacts(numberImportContactSuccess, ['Импортирован', 'Импортировано'])} из ${numberImportContactTotal}.`;
  // Each group counts all its contacts but one. Groups of 3 and 2 give 2 + 1 = 3 similar contacts,
  // and a group of 1 adds nothing.
  const similar = arrMatchedMails.reduce((sum, { length }) => sum + length - 1, 0);
  const more = similar > 0 ? `\r\n${tallyContacts(similar, ['Найден', 'Найдено'])} со схожими данными.` : '';
  return failure({ title: title + more, service: section, operation: 'Импорт контактов' });
}

/**
 * Being a `const`, this function exists only once the module has loaded. The handler above may
 * still use it, because it runs later.
 */
const onlySends = ({ name }: CardDavAccount): ErrorMsg =>
  failure({
    title: 'Не выполнялось получение контактов из аккаунта cardDav',
    text: `Получение контактов не выполнялось поскльку для аккаунта ${name} настроена только выгрузка контактов`,
    service,
    operation: 'Синхронизация контатков',
  });
