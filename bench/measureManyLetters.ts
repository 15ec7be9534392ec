import { setTimeout as wait } from 'node:timers/promises';
import { FolderFlag } from '../src/constants';
import type { DataBase } from '../src/backend/database';
import { addAccountWith } from '../src/backend/database/mailStore.fixture';
import type { MeasureEach } from './measureLists';

const CONVERSATION = 5000;
const FOLDERS = {
  INBOX: FolderFlag.FolderFlagInbox,
  Old: FolderFlag.FolderFlagNone,
  Trash: FolderFlag.FolderFlagTrash,
};

/** Measures how long operations on a very large folder and a very long conversation block the process. */
export async function measureManyLetters(
  dataBase: DataBase,
  letters: number,
  { each, note }: { each: MeasureEach; note: (name: string, tries: number[]) => void },
): Promise<void> {
  const { accountId, folders } = addAccountWith(dataBase, 'large@office.ru', FOLDERS);
  const first = Math.floor(letters / 4);
  const last = first + CONVERSATION - 1;
  gather(dataBase, { accountId, folderId: folders.Old }, 1, first - 1);
  gather(dataBase, { accountId, folderId: folders.INBOX }, first, last);
  join(dataBase, first, last);
  const ids = dataBase
    .rows<{ id: number }>('SELECT id FROM Preview WHERE id BETWEEN ? AND ?', first, last)
    .map(({ id }) => id);

  const some = ids.filter((_, index) => index % 100 === 0);
  const place = { accountId, folderId: folders.INBOX };
  await each('mark one letter of a conversation of 5,000', some, (previewId) =>
    dataBase.saveFlagsIntoDatabase({ ...place, previewId, isViewed: false }),
  );
  await each('move one letter of it to Trash', some, (previewId) =>
    dataBase.moveMessages([{ previewId }], { folderId: folders.Trash }),
  );

  /** Records the longest time for which `work` blocks the event loop, and prints its total time. */
  const pauses = async (name: string, work: () => Promise<unknown>) => {
    const tries: number[] = [];
    const started = performance.now();
    let before = started;
    const clock = setInterval(() => {
      tries.push(performance.now() - before);
      before = performance.now();
    }, 1);
    await work();
    const seconds = ((performance.now() - started) / 1000).toFixed(1);
    await wait(10);
    clearInterval(clock);
    console.error(`${name}: ${seconds} s in all`);
    note(`pause: ${name}`, [Math.max(...tries)]);
  };
  await pauses('mark all 5,000', () =>
    dataBase.saveAllFlagsIntoDatabase(ids.map((previewId) => ({ ...place, previewId, isViewed: true }))),
  );
  const moveAll = (folderId: number) =>
    dataBase.moveMessages(
      ids.map((previewId) => ({ previewId })),
      { folderId },
    );
  await pauses('move all 5,000 to Trash', () => moveAll(folders.Trash));
  await pauses('move all 5,000 back', () => moveAll(folders.INBOX));
  await pauses('remove a folder with a quarter of all', () =>
    dataBase.removeMailFolder({ name: 'Old' }, accountId, 'Old'),
  );
}

interface Place {
  readonly accountId: number;
  readonly folderId: number;
}

/** Moves the letters with the ids `first` to `last`, and their conversations, into one folder. */
function gather(dataBase: DataBase, { accountId, folderId }: Place, first: number, last: number): void {
  const range = [first, last] as const;
  const threads = 'SELECT DISTINCT threadId FROM Preview WHERE id BETWEEN ? AND ?';
  dataBase.transaction(() => {
    dataBase.run(
      'UPDATE Preview SET folderId = ?, accountId = ? WHERE id BETWEEN ? AND ?',
      folderId,
      accountId,
      ...range,
    );
    dataBase.run(`DELETE FROM ThreadByFolder WHERE threadId IN (${threads})`, ...range);
    dataBase.run(
      `INSERT INTO ThreadByFolder (folderId, threadId) SELECT ?, threadId FROM (${threads})`,
      folderId,
      ...range,
    );
  });
}

/** Joins the letters into one conversation, in which twenty people answer the first letter. */
function join(dataBase: DataBase, first: number, last: number): void {
  const range = [first, last] as const;
  const { threadId } = dataBase.row<{ threadId: number }>(
    'SELECT threadId FROM Preview WHERE id = ?',
    first,
  )!;
  dataBase.transaction(() => {
    dataBase.run(
      `UPDATE Preview SET threadId = ?, "from" = 'client' || id % 20 || '@mail.ru', "to" = 'large@office.ru'
       WHERE id BETWEEN ? AND ?`,
      threadId,
      ...range,
    );
    dataBase.run('DELETE FROM "References" WHERE previewId BETWEEN ? AND ?', ...range);
    dataBase.run(
      `INSERT INTO "References" SELECT id, '${first}@letters' FROM Preview WHERE id BETWEEN ? AND ?`,
      first + 1,
      last,
    );
    dataBase.run('DELETE FROM Thread WHERE id NOT IN (SELECT threadId FROM Preview WHERE threadId > 0)');
  });
  dataBase.updateThreadParamsById(threadId);
  dataBase.updateThreadFolders(threadId);
  dataBase.updateThreadContacts(threadId);
}
