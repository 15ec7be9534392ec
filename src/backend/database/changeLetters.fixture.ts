/*
 * Applies a given number of random changes to a mail database that another process may be changing
 * too. The JSON argument names the database file, the account, its folders and this writer's
 * number. Each pass either stores a letter or moves, flags or deletes one from `own`, and waits
 * for it to finish. A reported failure is thrown, which ends the process before the database is
 * closed.
 */
import type { FolderIds } from './mailStore.fixture';
import { DataBase } from '.';

/**
 * One of several processes that store, move and delete letters of one account at the same time. Each changes only its own
 * letters, but their conversations are shared.
 */
const { file, writer, accountId, folders, changes } = JSON.parse(process.argv[2]!) as {
  file: string;
  writer: number;
  accountId: number;
  folders: FolderIds;
  changes: number;
};
const WRITERS = [1, 2];
const dataBase = new DataBase({ file, role: 'worker' });
const pick = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!;
const own: number[] = [];
let stored = 0;

async function save(): Promise<void> {
  const number = ++stored;
  // Answers a recent letter of either process, which may be deleted already.
  const answered = `${pick(WRITERS)}-${Math.max(1, number - Math.ceil(Math.random() * 12))}@test`;
  // The UIDs of the two writers never meet: letter 5 gets 5 * 2 + 1 = 11 from writer 1 and 12 from
  // writer 2.
  const id = await dataBase.messageSave(
    {
      accountId,
      folderId: folders.INBOX,
      UID: number * WRITERS.length + writer,
      messageId: `${writer}-${number}@test`,
      date: new Date(Date.UTC(2024, 0, 1, 0, 0, number)).toISOString(),
      from: `${pick(['Анна', 'Пётр', 'Ольга'])} <a${writer}@test>`,
      references: [answered],
      messageValue: { content: Buffer.from(`source ${writer}-${number}`) },
    },
    false,
  );
  own.push(id);
  dataBase.threadMessage(id);
}

const CHANGES = [
  async (id: number) => {
    const target = { folderId: pick(Object.values(folders)), makeLocal: Math.random() < 0.3 };
    if (Math.random() < 0.5) {
      const failures = await dataBase.moveMessages([{ previewId: id }], target);
      if (failures.length > 0) throw new Error(JSON.stringify(failures));
      return;
    }
    const { data, errorMsgs } = await dataBase.moveMessage(id, target);
    if (!data) throw new Error(JSON.stringify(errorMsgs));
    dataBase.threadMessage(id);
  },
  (previewId: number) => {
    // The folder is read anew because an earlier pass may have moved the letter.
    const { folderId } = dataBase.getPreviewById(previewId)!;
    dataBase.saveFlagsIntoDatabase({ previewId, folderId, accountId, isViewed: Math.random() < 0.5 });
  },
  (id: number) => {
    dataBase.messageRemove(id, dataBase.getPreviewById(id)!.folderId);
    // Without this, a later pass could pick the deleted letter, and `getPreviewById` would have
    // nothing to return.
    own.splice(own.indexOf(id), 1);
  },
];

for (let change = 0; change < changes; change++) {
  // Below 30 letters it always saves, so `pick(own)` never gets an empty list. After that, 40% of
  // the passes save and about 20% delete, so the list tends to grow.
  if (own.length < 30 || Math.random() < 0.4) await save();
  else await pick(CHANGES)(pick(own));
}
dataBase.close();
