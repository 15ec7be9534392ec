import { reporting } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import type { ContactRequests, Handlers } from '../../src/types/messages';

const service = 'Контакты';

/** Local address books and the groups in them. */
export const contactHandlers = (): Handlers<ContactRequests> => ({
  getLocalAddressBooks: () =>
    reporting({ functionName: 'getLocalAddressBooks', service, operation: 'Получение адресных книг' }, () =>
      dataBase.getLocalAddressBooks(),
    ),

  getAddressBookChildGroups: (id) =>
    reporting(
      {
        functionName: 'getAddressBookChildGroups',
        title: 'Не удалось получить группы из адресной книги',
        service,
        operation: 'Получение групп адресной книги',
      },
      () => dataBase.getAddressBookChildGroups(id),
    ),

  putContactIntoGroup: ({ contactId, parentGroupId }) =>
    reporting(
      {
        functionName: 'putContactIntoGroup',
        title: 'Не удалось сохранить контакт в группу',
        service,
        operation: 'Сохранение контакта в группу',
      },
      () => dataBase.putContactIntoGroup(contactId, parentGroupId),
    ),
});
