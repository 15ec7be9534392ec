/**
 * Measures database operations with 20,000 and with 200,000 letters. At any size, operations that the user waits for at each
 * click should take less than 10 ms, and a search less than 300 ms.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { MeasureEach } from './measureLists';

const SIZES = [20_000, 200_000];

interface Measured {
  readonly name: string;
  /** Median in milliseconds. */
  readonly middle: number;
  readonly worst: number;
}

/** Measures one size in a separate process, because `HOME` determines the data folders. */
function measureIn(home: string, letters: number): Measured[] {
  mkdirSync(home);
  const env = { ...process.env, HOME: home, TMPDIR: home, LETTERS: String(letters) };
  const run = spawnSync(process.execPath, [process.argv[1]!], {
    env,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  if (run.status !== 0) throw new Error(`${letters} letters: the measuring process ended early`);
  return JSON.parse(run.stdout) as Measured[];
}

function compareSizes(): void {
  const folder = mkdtempSync(join(tmpdir(), 'store-bench-'));
  try {
    const [small, large] = SIZES.map((letters) => measureIn(join(folder, String(letters)), letters));
    const cell = (text: string) => text.padStart(12);
    const ms = (value: number) => cell(value.toFixed(2));
    console.log(
      'milliseconds'.padEnd(44) +
        SIZES.map((size) => cell(String(size))).join('') +
        cell('growth') +
        cell('worst'),
    );
    small!.forEach(({ name, middle }, index) => {
      const other = large![index]!;
      const growth = cell(`x ${(other.middle / middle).toFixed(1)}`);
      console.log(name.padEnd(44) + ms(middle) + ms(other.middle) + growth + ms(other.worst));
    });
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function measure(letters: number): Promise<Measured[]> {
  const { DataBase } = await import('../src/backend/database');
  const { makeMailStore } = await import('./makeMailStore');
  const { measureLists } = await import('./measureLists');
  const { measureManyLetters } = await import('./measureManyLetters');
  const file = join(process.env.HOME!, 'store.db');
  const started = performance.now();
  makeMailStore(file, letters);
  const dataBase = new DataBase({ file });
  console.error(
    `${letters} letters, ${(statSync(file).size / 1e6).toFixed(0)} MB, made in ${((performance.now() - started) / 1000).toFixed(0)} s`,
  );

  const times: Measured[] = [];
  const note = (name: string, tries: number[]) => {
    const sorted = tries.toSorted((one, other) => one - other);
    times.push({ name, middle: sorted[sorted.length >> 1]!, worst: sorted.at(-1)! });
  };
  /** Returns ids from the whole database, so that little of the data is cached already. */
  const spread = (count: number, first: number) =>
    Array.from({ length: count }, (_, index) => first + Math.floor((index * (letters - first)) / count));
  const each: MeasureEach = async (name, items, work) => {
    const tries: number[] = [];
    for (const item of items) {
      const start = performance.now();
      await work(item);
      tries.push(performance.now() - start);
    }
    note(name, tries);
  };

  for (const id of spread(300, 8)) dataBase.setMessageIsLocal(id, true);
  dataBase.run('UPDATE Preview SET isReport = 1 WHERE id % 100 = 0');
  await measureLists(dataBase, each);

  const content = Buffer.alloc(3000, 'source ');
  for (const id of spread(200, 1)) await dataBase.saveSourceMessage({ content }, id);
  await each('open a letter with its source', spread(200, 1), async (id) => {
    dataBase.getPreviewById(id);
    await dataBase.getMessageByPreviewId(id);
    await dataBase.getMessageAttachments(id);
  });
  const threadOf = (id: number) => dataBase.getMessagePreviewInfoById(id)!.threadId!;
  await each('open a conversation', spread(200, 2), (id) => dataBase.getThreadById(threadOf(id)));
  const place = (id: number) => dataBase.getMessagePreviewInfoById(id)!;
  await each('mark a letter as read or unread', spread(200, 3), (previewId) => {
    const { folderId, accountId } = place(previewId);
    const isViewed = !((dataBase.getPreviewFlags(previewId) ?? 0) & 1);
    dataBase.saveFlagsIntoDatabase({ previewId, folderId, accountId: accountId!, isViewed });
  });
  await each('ask for a letter by its number on the server', spread(200, 4), (id) =>
    dataBase.isMessageExistsByUid(place(id).accountId!, place(id).folderId, id),
  );
  await each('store a new letter', spread(200, 5), (id) => {
    const { folderId, accountId } = place(id);
    const letter = { folderId, accountId: accountId!, UID: letters + id, messageId: `new-${id}@letters` };
    const references = [`${id}@letters`];
    return dataBase.messageSave({ ...letter, references, messageValue: { content } }, false);
  });
  const together = spread(1000, 5).map((id, index) => ({
    folderId: place(id).folderId,
    accountId: place(id).accountId!,
    UID: 2 * letters + index,
    messageId: `together-${id}@letters`,
    messageValue: { content },
  }));
  await each('store 1,000 new letters together', [together], (all) => dataBase.saveMessages(all));
  const moved = spread(200, 6);
  await each('move a letter to another folder', moved, async (id) => {
    const [archive] = dataBase.getFolderIdsByType({ Archive: true }, place(id).accountId!);
    const { data } = await dataBase.moveMessage(id, { folderId: archive! });
    if (!data) throw new Error(`letter ${id} was not moved`);
  });
  await each('find the conversation of a letter', moved, (id) => dataBase.threadMessage(id));

  const scattered = spread(1000, 7);
  for (const id of scattered) await dataBase.saveSourceMessage({ content }, id);
  await each('delete 1,000 letters all over the store', [scattered], (ids) => dataBase.removeMessages(ids));
  const latest = dataBase.rows<{ id: number }>(
    'SELECT id FROM Preview WHERE folderId = ? ORDER BY date DESC LIMIT 1000',
    place(1).folderId,
  );
  await each('delete the last 1,000 letters of a folder', [latest.map(({ id }) => id)], (ids) =>
    dataBase.removeMessages(ids),
  );
  await measureManyLetters(dataBase, letters, { each, note });
  dataBase.close();
  return times;
}

if (process.env.LETTERS) console.log(JSON.stringify(await measure(Number(process.env.LETTERS))));
else compareSizes();
