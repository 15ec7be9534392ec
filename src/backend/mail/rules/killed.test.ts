import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { bundled } from '../../../../test/bundled';
import { dataBase } from '../../singletons';
import { inFolder } from '../sending/senders.fixture';
import { aRule, useRules, withFiles } from './rules.fixture';

/** More for a thorough trial: RULE_KILLS=100 npx vitest run rules/killed */
const KILLS = Number(process.env.RULE_KILLS ?? 3);

const { service, people, write, synchronize } = useRules([]);

let program = '';
beforeAll(async () => {
  program = await bundled(join(import.meta.dirname, '..', 'sync', 'cutOff.fixture.ts'));
});
afterAll(() => rmSync(dirname(program), { recursive: true }));

const count = (table: string): number => dataBase.rows(`SELECT 1 FROM ${table}`).length;

it('saves, moves and answers letters once each, whenever the program is killed meanwhile', async () => {
  const { anna, boris } = people;
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const moveTo = (moveToFolderId: number) => ({ moveTo: true, moveToFolderId });
  const save = { saveAttachments: true, saveAttachmentsPath: folder };
  const answer = { autoReply: true, autoReplyMessage: 'x' };
  dataBase.setMailProcessingRules(anna.accountId, [
    aRule({ action: { ...save, ...answer, ...moveTo(anna.folders.Archive) } }),
    aRule({
      conditions: [{ type: 'subject', value: 'abroad', contacts: [] }],
      action: moveTo(boris.folders.Archive),
    }),
  ]);
  const files: string[] = [];
  const subjects = { here: [] as string[], abroad: [] as string[] };
  for (let kill = 0; kill < KILLS; kill++) {
    for (const place of ['here', 'abroad'] as const) {
      const subject = `${place} ${kill}`;
      const names = ['a', 'b'].map((name) => `${subject} ${name}.txt`);
      await write(['anna@office.ru'], subject, `From: ${place}${kill}@x`, ...withFiles(...names));
      files.push(...names);
      subjects[place].push(subject);
    }
    const before = count('Preview');
    const child = spawn(process.execPath, [program, 'Infinity'], { stdio: ['ignore', 'inherit', 'inherit'] });
    const exit = once(child, 'exit');
    while (count('Preview') === before) await delay(5);
    await delay(Math.random() * 300);
    child.kill('SIGKILL');
    await exit;
  }
  await synchronize();
  await expect.poll(() => count('PreviewForRules') + count('AttachmentsToSave')).toBe(0);

  expect(readdirSync(folder).sort()).toEqual(files.sort());
  for (const [place, account] of [
    ['here', anna],
    ['abroad', boris],
  ] as const) {
    const { onServer, stored } = await inFolder(account, 'Archive');
    expect(stored.map(({ subject }) => subject).sort()).toEqual(subjects[place].sort());
    expect(onServer).toHaveLength(KILLS);
  }
  const answered = service.smtp.letters.map(({ to }) => to.join());
  expect(answered).toEqual([...new Set(answered)]);
});
