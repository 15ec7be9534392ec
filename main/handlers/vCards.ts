/*
 * Moves contacts to and from vCard files and joins similar ones. An export first settles its path,
 * by a dialog or a new temporary folder, and then has the worker write the file; an import goes
 * straight to the worker. Failures in the worker arrive inside its answer and are thrown from
 * here, while `reporting` surrounds the steps that run in this process.
 */
import { join } from 'node:path';
import { getContactsGroupArr, mergeContacts } from '../../src/backend/contacts/duplicates';
import { cardOfContact, fileNameOf } from '../../src/backend/contacts/exportContacts';
import { cardOf } from '../../src/backend/contacts/cards/localContactsTovCard';
import { failure } from '../../src/backend/failure';
import { cleanFileName, makeTempSubfolder } from '../../src/backend/files';
import { logger } from '../../src/backend/journal';
import { report, reporting } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import { tallyContacts } from '../../src/shared/text/format';
import { uuidv4 } from '../../src/shared/uuidv4';
import type { Handlers, VCardExport, VCardRequests } from '../../src/types/messages';
import type { Application } from '../Application';

const service = SECTION.contacts;

/** Handles vCard files, which the worker reads and writes, and merges duplicate contacts. */
export function vCardHandlers({ shell, router }: Application): Handlers<VCardRequests> {
  /** Returns the number of exported contacts. */
  async function write(order: VCardExport): Promise<number> {
    const answer = await router.callBackendApiFromMain('writeVCardFile', order);
    // Throws the whole list, so whoever catches this gets an array and not a single error.
    if (answer?.errorMsgs) throw answer.errorMsgs;
    return answer?.result ?? 0;
  }

  /** Returns undefined if the user cancels. */
  async function askWhereTo(operation: string, fileName: string): Promise<string | undefined> {
    const path = await shell.chooseSavePath({
      title: operation,
      startPath: cleanFileName(`${fileName}.vcf`),
      filters: [{ name: 'Контакты', extensions: ['vcf'] }],
    });
    // Cancelling is logged but not thrown: the handlers take the missing path as the sign to stop.
    if (!path) logger.info(failure({ title: 'Экспорт отменен', service, operation }));
    return path;
  }

  return {
    importFromvCard: async (request) => {
      const answer = await router.callBackendApiFromMain('readVCardFile', request);
      if (answer?.errorMsgs) throw answer.errorMsgs;
      return answer!.result!;
    },

    exportvCard: async ({ ids = [], contacts = [], createTmpFile }) => {
      const operation = 'Экспорт контакта';
      const title = 'Не удалось экспортировать контакты';
      const about = { functionName: 'exportvCard', title, service, operation };
      const path = await reporting(about, async () => {
        // Only a lone contact lends the file its name, so longer lists are not looked up here. For
        // `ids: ['2.local']` the array holds one card; for two ids, or none at all, `card` is
        // undefined and the name is `abook`.
        const [card] =
          ids.length + contacts.length > 1
            ? []
            : [...(await Promise.all(ids.map(cardOfContact))), ...contacts.map(cardOf)];
        const fileName = card ? fileNameOf(card) : 'abook';
        if (!createTmpFile) return askWhereTo(operation, fileName);
        // Each export gets its own folder, because an earlier one with the same name may be attached to a letter being written.
        return join(await makeTempSubfolder(uuidv4()), cleanFileName(`${fileName}.vcf`));
      });
      if (!path) return undefined;
      // Runs outside `reporting`, so the worker's list of errors reaches the caller unchanged.
      const count = await write({ path, ids, contacts, isOwn: createTmpFile });
      // The count comes from the worker, not from the request: 1 gives "Экспортирован 1 контакт".
      logger.info(
        failure({ title: tallyContacts(count, ['Экспортирован', 'Экспортировано']), service, operation }),
      );
      return path;
    },

    exportAddressBookTovCard: async ({ idAddressBook: bookId, nameAddressBook }) => {
      const operation = 'Экспорт адресной книги';
      const title = 'Не удалось экспортировать адресную книгу';
      const path = await reporting({ functionName: 'addressBookTovCard', title, service, operation }, () =>
        askWhereTo(operation, nameAddressBook),
      );
      if (path) await write({ path, bookId });
      return path;
    },

    mergeContactsInGroup: () => {
      const title = 'Не удалось найти похожие контакты';
      const about = { title, service, operation: 'Поиск похожих контактов' };
      return reporting({ functionName: 'mergeContactsInGroup', ...about }, getContactsGroupArr);
    },

    mergeContacts: (orders) => {
      const title = 'Не удалось объединить контакты';
      const about = { title, functionName: 'mergeContacts', service, operation: 'Объединение контактов' };
      return reporting(about, () => {
        // Calls the imported function, not this handler: a property name does not shadow an
        // import.
        const { contacts, failures } = mergeContacts(orders);
        // Contacts that could not be merged don't reject the request. Each failure is reported and
        // returned beside the contacts that were merged.
        return { data: contacts, errorMsgs: failures.map((failed) => report(failed, about)) };
      });
    },
  };
}
