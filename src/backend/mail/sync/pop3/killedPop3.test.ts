/*
 * Kills a syncing child process with SIGKILL at random moments while letters are delivered to, and
 * in one case deleted from, the mailbox. The parent changes the mailbox through its own session
 * and records in `alive` which subjects must survive. After the last kill, it syncs in its own
 * process and compares the database and the server with that record.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { buildBundle } from '../../../../../test/buildBundle';
import { dataBase } from '../../../singletons';
import { useMailServer } from '../../mailServer.fixture';
import { fetchMailWithPop3 } from './fetchMailWithPop3';

/** Set POP3_KILLS for a thorough test: POP3_KILLS=100 npx vitest run killedPop3 */
const KILLS = Number(process.env.POP3_KILLS ?? 3);

const { server, anAccount } = useMailServer();

let program = '';
beforeAll(async () => {
  program = await buildBundle(join(import.meta.dirname, 'syncPop3.fixture.ts'));
});
afterAll(() => rmSync(dirname(program), { recursive: true }));

const below = (limit: number): number => Math.floor(Math.random() * limit);

it.each([
  [0, 'the server keeps'],
  [1, 'are erased from the server'],
])('letters come once each, whenever the program is killed (%i: %s)', async (eraseMailFromServer) => {
  const email = `killed${eraseMailFromServer}@x`;
  const { accountId, folders, session } = await anAccount(email);
  const { port } = server.dovecot.server(email, 'pop3');
  // Only the sync switches to POP3; `session` stays open, so the test can still append and delete
  // letters by UID.
  dataBase.run(
    `UPDATE MailAccount SET incomeProtocol = 'pop', imapPort = ?, eraseMailFromServer = ? WHERE id = ?`,
    port,
    eraseMailFromServer,
    accountId,
  );
  const alive = new Set<string>();
  let letters = 0;
  const deliver = async () => {
    const subject = String(++letters);
    alive.add(subject);
    const content = Buffer.from(`Message-ID: <${subject}@x>\r\nSubject: ${subject}\r\n\r\n${subject}\r\n`);
    await session.appendMessageAsync('INBOX', { content }, 0);
  };
  // `uidNext` is above every UID assigned so far, so the range from 1 covers the whole mailbox.
  const listed = async () => {
    const { uidNext } = await session.folderStatusAsync('INBOX');
    return session.fetchMessagesByUIDAsync('INBOX', 1, uidNext);
  };
  /**
   * Deletes a letter as another mail program would, whether it was fetched or not. The first letter stays, because if the server
   * listed no stored letter, all would be kept.
   */
  const remove = async () => {
    // `shown` is never empty here, since a letter is delivered before the fork and another before
    // each removal.
    const [, ...shown] = await listed();
    const { uid } = shown[below(shown.length)]!;
    const { messageId } = (await session.identifyManyAsync('INBOX', [uid]))[0]!;
    await session.deleteMessageAsync('INBOX', uid);
    alive.delete(messageId.replace('@x', ''));
  };

  for (let kill = 0; kill < KILLS; kill++) {
    await deliver();
    const child = fork(program, [String(accountId), String(folders.INBOX)]);
    await once(child, 'message');
    // Runs 1 to 30 times, as `below(30)` gives 0 to 29, so the kill hits a different stage of the
    // sync.
    for (let left = below(30); left >= 0; left--) {
      await deliver();
      if (!eraseMailFromServer && Math.random() < 0.3) await remove();
    }
    // SIGKILL can't be caught, so no `finally` block runs in the child. Waiting for its exit keeps
    // two children from overlapping.
    child.kill('SIGKILL');
    await once(child, 'exit');
  }

  for (const isFast of [true, false]) {
    const run = fetchMailWithPop3(dataBase.getMailAccount(accountId), folders.INBOX, isFast, {});
    expect((await run).result).toMatchObject({ status: true, suberrors: [] });
  }
  const stored = dataBase.rows<{ id: number; subject: string }>(
    'SELECT id, subject FROM Preview WHERE accountId = ?',
    accountId,
  );
  // Compares sorted arrays rather than sets, so a letter stored twice fails: 1, 2, 2 is not 1, 2.
  expect(stored.map(({ subject }) => subject).sort()).toEqual([...alive].sort());
  for (const { id, subject } of stored)
    expect(String(await dataBase.getSourceMessage(id))).toContain(`\r\n\r\n${subject}\r\n`);
  expect(await listed()).toHaveLength(eraseMailFromServer ? 0 : alive.size);
});
