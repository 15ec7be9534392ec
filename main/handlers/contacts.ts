/*
 * Passes requests about address books, contact groups and contacts on to `dataBase`, one database
 * call for each request. Each call runs inside `reporting` with a task that gives the title,
 * section and operation for a failure. The handlers keep no state and do not check their
 * arguments, so ids and names reach the database as the window sent them.
 */
import { reporting, type Task } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { SECTION } from '../../src/constants/sections';
import type { ContactRequests, Handlers } from '../../src/types/messages';

/**
 * Typing the name as a key of `ContactRequests` makes a misspelt or renamed request a compile
 * error. The section is fixed here, so a request that belongs to another section has to build its
 * own task.
 */
const about = (functionName: keyof ContactRequests, title: string, operation: string): Task => ({
  functionName,
  title,
  service: SECTION.contacts,
  operation,
});

/**
 * Shared by the creation of address books and of groups, so a new wording changes both.
 */
const CREATION_FAILED = 'Произошла ошибка. Повторите попытку';

/** Handles requests about local address books and the groups in them. */
export const contactHandlers = (): Handlers<ContactRequests> => ({
  getLocalAddressBooks: () =>
    reporting(
      about('getLocalAddressBooks', 'Не удалось получить адресные книги', 'Получение адресных книг'),
      () => dataBase.getLocalAddressBooks(),
    ),

  createNewAddressBook: (name) =>
    reporting(about('createNewAddressBook', CREATION_FAILED, 'Создание адресной книги'), () =>
      dataBase.createAddressBook(name),
    ),

  // The database takes the name before the id: for id 7 and name "Office" the call is
  // `editAddressBook('Office', 7)`. `editContactsGroup` below keeps the same order and adds the
  // parent group at the end.
  editAddressBook: ({ id, name }) =>
    reporting(
      about('editAddressBook', 'Не удалось отредактировать адресную книгу', 'Редактирование адремной книги'),
      () => dataBase.editAddressBook(name, id),
    ),

  deleteLocalAddressBook: (id) =>
    reporting(
      about('deleteLocalAddressBook', 'Не удалось удалить адресную книгу', 'Удаление адресной книги'),
      () => dataBase.removeAddressBook(id),
    ),

  getAddressBookChildGroups: (id) =>
    reporting(
      about(
        'getAddressBookChildGroups',
        'Не удалось получить группы из адресной книги',
        'Получение групп адресной книги',
      ),
      () => dataBase.getAddressBookChildGroups(id),
    ),

  createNewContactsGroup: ({ id, name }) =>
    reporting(about('createNewContactsGroup', CREATION_FAILED, 'Создание адресной книги'), () =>
      dataBase.createGroup(name, '', id),
    ),

  editContactsGroup: ({ id, name, parentGroupId }) =>
    reporting(
      about(
        'editContactsGroup',
        'Не удалось отредактировать группу контактов',
        'Редактирование группы контактов',
      ),
      () => dataBase.editContactsGroup(name, id, parentGroupId),
    ),

  deleteContactsGroup: (id) =>
    reporting(
      about('deleteContactsGroup', 'Не удалось удалить группу контактов', 'Удаление группы контактов'),
      () => dataBase.removeGroup(id),
    ),

  // Expects the id of a group, whereas `getAddressBookChildGroups` expects that of an address
  // book. They call different database methods, so the two kinds of id must not be exchanged.
  getChildGroups: (id) =>
    reporting(about('getChildGroups', 'Не удалось получить подгруппы', 'Получение подгрупп'), () =>
      dataBase.getChildGroups(id),
    ),

  getChildContacts: (parentId) =>
    reporting(
      about('getChildContacts', 'Не удалось получить контакты группы', 'Получение контактов группы'),
      () => dataBase.getChildContacts(parentId),
    ),

  putContactIntoGroup: ({ contactId, parentGroupId }) =>
    reporting(
      about('putContactIntoGroup', 'Не удалось сохранить контакт в группу', 'Сохранение контакта в группу'),
      () => dataBase.putContactIntoGroup(contactId, parentGroupId),
    ),

  // Reported under the mail section, which is why the task is written out and not made by `about`.
  getRecentContacts: (accountId) =>
    reporting(
      {
        title: 'Ошибка получения email недавних контактов',
        service: SECTION.mail,
        operation: 'Получение email недавних контактов',
      },
      () => dataBase.getContactsByRecentMessages(accountId),
    ),
});
