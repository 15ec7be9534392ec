import { isAbsolute, join } from 'node:path';
import type { VCard } from '../../platform/vcard/VCard';
import { getContactsGroupArr, mergeContacts } from '../../src/backend/contacts/duplicates';
import {
  addressBookTovCard,
  cardOfContact,
  fileNameOf,
  writeVCards,
} from '../../src/backend/contacts/exportContacts';
import { cardOf } from '../../src/backend/contacts/cards/localContactsTovCard';
import { vCardToLocalContacts } from '../../src/backend/contacts/importContacts';
import { failure } from '../../src/backend/failure';
import { cleanFileName, joinInside, makeTempSubfolder, replaceFile } from '../../src/backend/files';
import { logger } from '../../src/backend/journal';
import { report, reporting } from '../../src/backend/report';
import { DEFAULT_ATTACHMENTS_DIR } from '../../src/constants/paths';
import { getDeclination } from '../../src/shared/format';
import { uuidv4 } from '../../src/shared/uuidv4';
import type { VCardImportResult } from '../../src/types/contacts';
import type { ErrorMsg } from '../../src/types/errors';
import type { Handlers, VCardRequests } from '../../src/types/messages';
import type { Application } from '../Application';

const service = 'Контакты';

const count = (number: number): string =>
  `${number} ${getDeclination(number, ['контакт', 'контакта', 'контактов'])}`;

/** Files of contacts, and contacts that stand in the store twice. */
export function vCardHandlers({ shell }: Application): Handlers<VCardRequests> {
  /** Asks the user where to; gives nothing when he cancels. */
  async function saveCards(
    cards: readonly VCard[],
    { operation, fileName }: { readonly operation: string; readonly fileName: string },
  ): Promise<string | undefined> {
    const path = await shell.chooseSavePath({
      title: operation,
      startPath: cleanFileName(`${fileName}.vcf`),
      filters: [{ name: 'Контакты', extensions: ['vcf'] }],
    });
    if (path) await replaceFile(path, writeVCards(cards), 0o666);
    else logger.info(failure({ title: 'Экспорт отменен', service, operation }));
    return path;
  }

  return {
    importFromvCard: ({ path, id, isAttachFile, fullRoute }) => {
      const about = { service, operation: 'Импорт контактов' };
      const title = 'Не удалось импортировать контакт';
      return reporting({ functionName: 'vCardToLocalContacts', title, ...about }, async () => {
        const isStored = isAttachFile && !isAbsolute(path);
        const data = await vCardToLocalContacts(
          isStored ? joinInside(DEFAULT_ATTACHMENTS_DIR, path) : path,
          id,
        );
        const isFromLetter = !fullRoute.startsWith('/contacts');
        const notice = importNotice(data, { ...about, ...(isFromLetter && { service: 'Почта' }) });
        if (data.numberImportContactSuccess > 0) logger.info(notice);
        return { data, errorMsgs: [notice] };
      });
    },

    exportvCard: ({ ids = [], contacts = [], createTmpFile }) => {
      const operation = 'Экспорт контакта';
      const title = 'Не удалось экспортировать контакты';
      return reporting({ functionName: 'exportvCard', title, service, operation }, async () => {
        const cards = [...ids.map(cardOfContact), ...contacts.map(cardOf)];
        const fileName = cards.length === 1 ? fileNameOf(cards[0]!) : 'abook';
        let path: string | undefined;
        if (createTmpFile) {
          // A letter that is being written may still hold the file of the last time.
          path = join(await makeTempSubfolder(uuidv4()), cleanFileName(`${fileName}.vcf`));
          await replaceFile(path, writeVCards(cards));
        } else {
          path = await saveCards(cards, { operation, fileName });
        }
        if (path)
          logger.info(failure({ title: `Экспортировано ${count(cards.length)}`, service, operation }));
        return path;
      });
    },

    exportAddressBookTovCard: ({ idAddressBook, nameAddressBook }) => {
      const operation = 'Экспорт адресной книги';
      const title = 'Не удалось экспортировать адресную книгу';
      return reporting({ functionName: 'addressBookTovCard', title, service, operation }, () =>
        saveCards(addressBookTovCard(idAddressBook), { operation, fileName: nameAddressBook }),
      );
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
        const { contacts, failures } = mergeContacts(orders);
        return { data: contacts, errorMsgs: failures.map((failed) => report(failed, about)) };
      });
    },
  };
}

function importNotice(result: VCardImportResult, about: ErrorMsg): ErrorMsg {
  const { numberImportContactSuccess, numberImportContactTotal, arrMatchedMails } = result;
  const title = `Импортировано ${count(numberImportContactSuccess)} из ${numberImportContactTotal}.`;
  const similar = arrMatchedMails.reduce((sum, { length }) => sum + length - 1, 0);
  const more = similar > 0 ? `\r\nНайдено ${count(similar)} со схожими данными.` : '';
  return failure({ title: title + more, ...about });
}
