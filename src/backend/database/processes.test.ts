/*
 * Runs bundled fixture programs as separate Node processes on a database file that this process
 * has open too, and checks what they leave there. One test lets two writers and a reader work
 * together, then compares the stored conversations with a fresh count over the letters. The other
 * kills writers and looks for the numbers they had printed.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { buildBundle } from '../../../test/buildBundle';
import { aMailStore } from './mailStore.fixture';

/** For a longer test, run: STORE_CHANGES=2000 npx vitest run processes */
const CHANGES = Number(process.env.STORE_CHANGES ?? 200);

const programs: Record<'changeLetters' | 'storeLetters', string> = { changeLetters: '', storeLetters: '' };
beforeAll(async () => {
  for (const name of ['changeLetters', 'storeLetters'] as const)
    programs[name] = await buildBundle(join(import.meta.dirname, `${name}.fixture.ts`));
});
// Without `force`, `rmSync` throws if the directory is missing, so each bundle needs a directory
// of its own.
afterAll(() => {
  for (const program of Object.values(programs)) rmSync(dirname(program), { recursive: true });
});

it('lets two processes change the letters of one account while a third reads them', async () => {
  const { dataBase, file, accountId, folders } = aMailStore();
  const run = async (writer: number) => {
    const order = JSON.stringify({ file, writer, accountId, folders, changes: CHANGES });
    return promisify(execFile)(process.execPath, [programs.changeLetters, order]);
  };
  let isOver = false;
  // `finally` sets the flag after a failure too, so the loop below ends and `await writers` throws
  // the error.
  const writers = Promise.all([run(1), run(2)]).finally(() => (isOver = true));
  let read = 0;
  while (!isOver) {
    const latest = dataBase.executeQuery<{ id: number }>(
      'SELECT id FROM Thread ORDER BY latestUpdate DESC LIMIT 30',
      true,
    );
    for (const { id } of latest) read += dataBase.getThreadById(id).length;
    // The queries above block the event loop. Without this pause, the exit of the writers would
    // never be noticed and the loop would not end.
    await new Promise((resolve) => setImmediate(resolve));
  }
  const done = await writers;
  expect(done.map(({ stderr }) => stderr)).toEqual(['', '']);
  expect(read).toBeGreaterThan(0);

  expect(dataBase.executeQuery('PRAGMA foreign_key_check', true)).toEqual([]);
  const threads = `SELECT Thread.id, threadLength, unread, localMessagesCount, latestUpdate,
    (SELECT json_group_array(folderId) FROM (SELECT folderId FROM ThreadByFolder WHERE threadId = Thread.id ORDER BY 1))`;
  const stored = dataBase.executeQuery(`${threads} AS folders FROM Thread ORDER BY id`, true);
  // SQLite reads `NOT allFlags & 1` as `NOT (allFlags & 1)`: letters with the flags 0, 1 and 3 add
  // 1 + 0 + 0 to `unread`. A Thread row without letters has no counterpart here, so it fails the
  // comparison.
  const recounted = dataBase.executeQuery(
    `SELECT threadId AS id, count(*) AS threadLength, sum(NOT allFlags & 1) AS unread,
       sum(localMessage) AS localMessagesCount, max(date) AS latestUpdate,
       (SELECT json_group_array(folderId) FROM
         (SELECT DISTINCT folderId FROM Preview AS letter WHERE letter.threadId = Preview.threadId ORDER BY 1)
       ) AS folders
     FROM Preview GROUP BY threadId ORDER BY threadId`,
    true,
  );
  expect(stored).toEqual(recounted);
  dataBase.close();
});

it('keeps every letter that it promised to keep when the writer is killed at any moment', async () => {
  const { dataBase, file, aLetter } = aMailStore();
  const promised: number[] = [];
  for (let round = 0; round < 5; round++) {
    const order = JSON.stringify({ file, letter: aLetter(), first: 1 + round * 100_000 });
    const writer = spawn(process.execPath, [programs.storeLetters, order], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const said = text(writer.stdout);
    // Wait for the first output. A kill during start-up could leave none, and the empty text would
    // become the number 0.
    await once(writer.stdout, 'readable');
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 200));
    writer.kill('SIGKILL');
    promised.push(...(await said).trim().split('\n').map(Number));
  }
  const stored = dataBase.executeQuery<{ id: number; UID: number }>('SELECT id, UID FROM Preview', true);
  expect(stored.map(({ UID }) => UID)).toEqual(expect.arrayContaining(promised));
  // Each killed process may have stored one more letter than it has reported. All stored letters are complete.
  expect(stored.length - promised.length).toBeLessThanOrEqual(5);
  // Letter 7 needs `source 7 ` 400 times and the single reference `6@test`, so a partly stored
  // letter fails.
  for (const { id, UID } of stored) {
    expect(Buffer.from(await dataBase.getSourceMessage(id)).toString()).toBe(`source ${UID} `.repeat(400));
    expect(dataBase.getPreviewById(id)!.references).toEqual([`${UID - 1}@test`]);
  }
  dataBase.close();
});
