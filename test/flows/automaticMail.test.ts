/*
 * Checks automatic mailing and sorting together, by calling the worker directly and not through
 * the settings screens. A file in a folder watched for one account is mailed to another, whose
 * rule moves the letter to Archive. Each `syncMail` carries the letter one stage further, so the
 * order of the calls matters.
 */
import { mkdirSync, mkdtempSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { mailingFrom, startMailServers } from './startMailServers';
import { callWorker } from './requests';
import { Workstation } from './workstation';

const station = new Workstation();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;
beforeAll(async () => {
  [town, page] = await Promise.all([startMailServers(), station.start()]);
});
afterAll(async () => {
  await station.end();
  await town.stop();
});

it('mails a file of a watched folder, and sorts the letter where it comes in', async () => {
  const root = mkdtempSync(join(tmpdir(), 'automatic-'));
  for (const name of ['new', 'done']) mkdirSync(join(root, name));
  const file = join(root, 'new', 'отчёт.txt');
  writeFileSync(file, 'Отчёт');
  // Makes the file look old, as in the other mailing test: the program holds back files that were
  // changed recently.
  utimesSync(file, 1e9, 1e9);
  const anna = await town.addAccount(page, 'anna@office.ru', 'Анна');
  const boris = await town.addAccount(page, 'boris@office.ru', 'Борис');
  // The rule needs the id of the folder, which only the program knows.
  const [archive] = (await callWorker(page, 'getAllMailFolders', boris)).filter(
    ({ name }) => name === 'Archive',
  );
  const condition = { type: 'attachment', value: 'отчёт', contacts: [] } as const;
  await callWorker(page, 'saveMailProcessingRules', {
    accountId: boris,
    rules: [
      {
        id: 'rule',
        enable: true,
        name: 'Отчёты',
        conditions: [condition],
        action: { moveTo: true, moveToFolderId: archive!.id },
      },
    ],
  });
  await callWorker(page, 'saveMailingSettings', { accountId: anna, mailingSettings: [mailingFrom(root)] });
  await callWorker(page, 'syncMail');
  // The file appears in `done` once it has been mailed. Waiting for this ensures that the next
  // sync finds the letter on the server.
  await expect.poll(() => readdirSync(join(root, 'done'))).toEqual(['отчёт.txt']);
  await callWorker(page, 'syncMail');
  const archived = { accountId: boris, folderId: archive!.id, offset: 0, count: 9 };
  // `toMatchObject` also compares the length of the list, so a letter sent twice would fail here.
  await expect
    .poll(() => callWorker(page, 'getMessages', archived))
    .toMatchObject([{ subject: 'отчёт.txt', from: 'Анна <anna@office.ru>' }]);
});
