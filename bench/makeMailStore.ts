import Sqlite from 'better-sqlite3';
import { FolderFlag } from '../src/constants';
import { DataBase } from '../src/backend/database';
import { addAccountWith } from '../src/backend/database/mailStore.fixture';

const ACCOUNTS = 5;
const FOLDERS = {
  INBOX: FolderFlag.FolderFlagInbox,
  Sent: FolderFlag.FolderFlagSentMail,
  Archive: FolderFlag.FolderFlagArchive,
  Trash: FolderFlag.FolderFlagTrash,
};
const WORDS =
  `договор счёт оплата поставка акт сверка подпись сертификат отчёт письмо срок приложение сумма налог
  печать доверенность заявка проект смета склад груз адрес встреча ответ вопрос заказ товар услуга банк клиент`
    .split(/\s+/)
    .concat(Array.from({ length: 400 }, (_, number) => `№${number}`));

/** Returns a random number generator that produces the same numbers in each run. */
function seededRandom(): (sides: number) => number {
  let state = 41;
  return (sides) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fff_ffff;
    return (state >>> 8) % sides;
  };
}

/**
 * Fills a new database with conversations of 1 to 7 letters of 2 to 4 KB, in the folders of 5 accounts over ten years. Drops the
 * indexes first, so that 200,000 letters take only seconds. `DataBase` creates them again when it opens the file.
 */
export function makeMailStore(file: string, letters: number): void {
  const roll = seededRandom();
  const text = (words: number) => Array.from({ length: words }, () => WORDS[roll(WORDS.length)]).join(' ');
  const accounts = makeAccounts(file);
  const db = new Sqlite(file);
  db.pragma('journal_mode = off');
  db.pragma('synchronous = off');
  const indexes = `SELECT name FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL AND tbl_name IN
    ('Preview', 'References', 'Thread', 'ThreadByFolder', 'ThreadByContact', 'Message')`;
  for (const name of db.prepare(indexes).pluck().all()) db.exec(`DROP INDEX "${String(name)}"`);
  const insert = (table: string, columns: string) =>
    db.prepare(`INSERT INTO "${table}" (${columns}) VALUES (${columns.replace(/[^,]+/g, '?')})`);
  const addLetter = insert(
    'Preview',
    `id, UID, folderId, accountId, date, subject, "from", "to", messageId, plainText, htmlBody, allFlags,
     containAttachments, threadId, localMessage, isReport, popUID, signerCert`,
  );
  const addReference = insert('References', 'previewId, refMessageId');
  const addThread = insert(
    'Thread',
    'id, endId, latestUpdate, threadLength, unread, starred, localMessagesCount, subject',
  );
  const addFolderLink = insert('ThreadByFolder', 'threadId, folderId');
  const addContactLink = insert('ThreadByContact', 'threadId, contactEmail');
  const [start, span] = [Date.UTC(2015, 0), Date.UTC(2025, 0) - Date.UTC(2015, 0)];
  const dateOf = (id: number) => new Date(start + (span / letters) * id).toISOString();

  db.transaction(() => {
    for (let id = 1, threadId = 1; id <= letters; threadId++) {
      const { accountId, email, folders } = accounts[roll(ACCOUNTS)]!;
      const { INBOX, Sent, Archive, Trash } = folders;
      const home = [INBOX, INBOX, INBOX, INBOX, INBOX, INBOX, Archive, Archive, Archive, Trash][roll(10)]!;
      const person = `Клиент ${roll(500)} <client${roll(500)}@mail.ru>`;
      const subject = text(1 + roll(6));
      const length = home === Trash ? 1 : Math.min(1 + roll(7), letters - id + 1);
      const unread = roll(5) === 0 ? 1 : 0;
      for (let place = 0; place < length; place++, id++) {
        const isOwn = place % 3 === 2;
        const plainText = text(90 + roll(90));
        addLetter.run(
          ...[id, id, isOwn ? Sent : home, accountId, dateOf(id), place ? `Re: ${subject}` : subject],
          ...(isOwn ? [email, person] : [person, email]),
          ...[`${id}@letters`, plainText, `<p>${plainText}</p>`],
          ...[place === length - 1 && unread ? 0 : 1, 0, threadId, 0, 0, '', null],
        );
        for (let earlier = id - place; earlier < id; earlier++) addReference.run(id, `${earlier}@letters`);
      }
      addThread.run(threadId, id - 1, dateOf(id - 1), length, unread, 0, 0, subject);
      for (const folder of length > 2 ? [home, Sent] : [home]) addFolderLink.run(threadId, folder);
      for (const address of [person, email]) addContactLink.run(threadId, address);
    }
  })();
  db.close();
}

function makeAccounts(file: string) {
  const dataBase = new DataBase({ file });
  const accounts = Array.from({ length: ACCOUNTS }, (_, number) => {
    const email = `account${number}@office.ru`;
    return { email, ...addAccountWith(dataBase, email, FOLDERS) };
  });
  dataBase.close();
  return accounts;
}
