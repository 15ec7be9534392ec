/*
 * Kills a child process while it syncs and runs rules, then finishes its work in this process and
 * checks that nothing is lost or done twice. The child works on the same database, so the tests
 * can watch its progress there. The function that `start` returns must be awaited before
 * `synchronize`, or two programs would work on the same letters.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { buildBundle } from '../../../../test/buildBundle';
import { dataBase } from '../../singletons';
import { changeAccount, inFolder } from '../sending/senders.fixture';
import { aRule, useRules, withFiles } from './rules.fixture';

/** For a thorough test: RULE_KILLS=50 npx vitest run rules/killed */
const KILLS = Number(process.env.RULE_KILLS ?? 3);

const { service, people, setRules, write, synchronize, sent } = useRules([]);

let program = '';
beforeAll(async () => {
  program = await buildBundle(join(import.meta.dirname, '..', 'sync', 'cutOff.fixture.ts'));
});
// Removes the whole folder around the bundle, so the bundle must not share it with anything else.
afterAll(() => rmSync(dirname(program), { recursive: true }));

const count = (table: string): number => dataBase.rows(`SELECT 1 FROM ${table}`).length;

const start = () => {
  const child = spawn(process.execPath, [program, 'Infinity'], { stdio: ['ignore', 'inherit', 'inherit'] });
  // Listens before the kill, because an exit event that has already passed would never be seen.
  const exit = once(child, 'exit');
  return async () => {
    // SIGKILL cannot be caught, so the child gets no chance to finish a write or tidy up.
    child.kill('SIGKILL');
    await exit;
  };
};

it('answers a letter if the program was killed before a server could take the answer', async () => {
  const { accountId } = people.anna;
  const { smtpPort } = dataBase.getMailAccount(accountId);
  // The server falls silent at DATA, so the child waits there with an answer that no server has
  // accepted.
  const { server, heard } = await serveScript('smtp', { DATA: 'SILENCE' });
  setRules(people.anna, { autoReply: true });
  changeAccount(accountId, { smtpPort: server.port });
  await write(['anna@office.ru'], 'Cut off');
  const kill = start();
  // Killing earlier would only show that an answer not yet begun is sent later.
  await expect.poll(() => heard).toContain('DATA');
  await kill();
  closeScripted();
  // Back to the working server, so that the next sync can deliver the answer.
  changeAccount(accountId, { smtpPort });
  await synchronize();
  expect(sent()).toEqual(['anna@office.ru > karl@office.ru']);
});

it('saves, moves and answers letters once each, whenever the program is killed meanwhile', async () => {
  const { anna, boris } = people;
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const moveTo = (moveToFolderId: number) => ({ moveTo: true, moveToFolderId });
  const save = { saveAttachments: true, saveAttachmentsPath: folder };
  const answer = { autoReply: true, autoReplyMessage: 'x' };
  // The first rule has no conditions of its own here and deals with every letter. The second one
  // concerns only "abroad" letters, which therefore are saved and answered as well but end up in
  // the other account.
  dataBase.setMailProcessingRules(anna.accountId, [
    aRule({ action: { ...save, ...answer, ...moveTo(anna.folders.Archive) } }),
    aRule({
      conditions: [{ type: 'subject', value: 'abroad', contacts: [] }],
      action: moveTo(boris.folders.Archive),
    }),
  ]);
  const files: string[] = [];
  const subjects = { here: [] as string[], abroad: [] as string[] };
  for (let round = 0; round < KILLS; round++) {
    for (const place of ['here', 'abroad'] as const) {
      const subject = `${place} ${round}`;
      const names = ['a', 'b'].map((name) => `${subject} ${name}.txt`);
      // Each letter has its own sender, such as "here0@x", so that an answer can be traced to its
      // letter.
      await write(['anna@office.ru'], subject, `From: ${place}${round}@x`, ...withFiles(...names));
      files.push(...names);
      subjects[place].push(subject);
    }
    const before = count('Preview');
    const kill = start();
    // Waits until the child has stored a letter, since a kill before that would interrupt nothing.
    while (count('Preview') === before) await delay(5);
    // A random pause of up to 300 ms lets the kill hit a different step in each round.
    await delay(Math.random() * 300);
    await kill();
  }
  await synchronize();
  // These two tables hold the work still to be done, so the results are final only when both are
  // empty.
  await expect.poll(() => count('PreviewForRules') + count('AttachmentsToSave')).toBe(0);

  // By default, 3 rounds with 2 letters of 2 files each give 12 names. A lost file or an extra
  // copy under another name would show.
  expect(readdirSync(folder).sort()).toEqual(files.sort());
  for (const [place, account] of [
    ['here', anna],
    ['abroad', boris],
  ] as const) {
    const { onServer, stored } = await inFolder(account, 'Archive');
    expect(stored.map(({ subject }) => subject).sort()).toEqual(subjects[place].sort());
    // The server must agree with the stored letters: one letter per round in each `Archive`.
    expect(onServer).toHaveLength(KILLS);
  }
  const answered = service.smtp.letters.map(({ to }) => to.join());
  // Senders are unique, so a repeated address would mean that a letter was answered twice.
  expect(answered).toEqual([...new Set(answered)]);
});
