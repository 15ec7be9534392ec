import type { Answer, ContactWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { reporting, resultOf } from '../../report';
import { dataBase } from '../../singletons';

const service = 'Контакты';

/** `text` begins the text of the failure's record. */
const answering = async <T>(
  [title, text, operation]: readonly [title: string, text: string, operation: string],
  work: () => T | Promise<T>,
): Promise<Answer<T>> => ({
  result: await reporting({ title, functionName: text, service, operation }, work),
});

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

export const contactFunctions: WorkerHandlers<ContactWorkerFunctions> = {
  saveContactsColumnsSettings: async (columns) => {
    const place = { service, operation: 'Сохранение настроек таблицы в БД' };
    return { result: await resultOf(place, () => dataBase.setContactsColumnsSettings(columns)) };
  },

  getCardDavAccounts: () => answering(READING_ACCOUNTS, () => dataBase.getCardDavAccounts()),
  saveCardDavAccount: (account) => answering(SAVING_ACCOUNT, () => dataBase.saveCardDavAccount(account)),
  modifyCardDavAccount: (account) => answering(SAVING_ACCOUNT, () => dataBase.modifyCardDavAccount(account)),
  deleteCardDavAccount: (id) => answering(DELETING_ACCOUNT, () => dataBase.deleteCardDavAccount(id)),

  getCardDavContacts: () => answering(READING, () => dataBase.getAllCardDavContactsAsLdapContacts()),
  cardDavContactsChangeBasketState: (contacts) =>
    answering(MOVING_TO_BASKET, () => dataBase.cardDavContactsChangeBasketState(contacts)),
};
