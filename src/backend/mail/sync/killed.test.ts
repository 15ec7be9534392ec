/*
 * Kills a child process that synchronizes two accounts while this process changes the same mail on
 * the server, then compares the database with the server. `change` makes random edits, and `start`
 * forks the children. After the kills, two children run to their end, and `stored` must equal
 * `onServer`. `alive` is shared by both sides: letters appended here are added, and those that
 * this process or a child deletes are taken out.
 */
import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { buildBundle } from '../../../../test/buildBundle';
import { dataBase } from '../../singletons';
import { useMailServer, type StoredAccount } from '../mailServer.fixture';
import type { FromChild } from './synchronize.fixture';

/** Set MAIL_KILLS for a thorough test: MAIL_KILLS=100 npx vitest run sync/killed */
const KILLS = Number(process.env.MAIL_KILLS ?? 5);
const CHANGES_BETWEEN = 60;

let program: string;
const children: ChildProcess[] = [];
beforeAll(async () => {
  // Only a file that Node can run by itself can be forked, so the TypeScript fixture is bundled
  // first.
  program = await buildBundle(join(import.meta.dirname, 'synchronize.fixture.ts'));
});
// A failed test can leave its child running, and one started with `forever` might not end by
// itself.
afterAll(() => {
  for (const child of children) child.kill('SIGKILL');
  rmSync(dirname(program), { recursive: true });
});

const below = (limit: number): number => Math.floor(Math.random() * limit);
/**
 * Gives undefined for an empty list, despite the `!`: `change` relies on that when a folder holds
 * no letters.
 */
const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;

const FOLDERS = ['INBOX', 'Archive', 'Drafts', 'Trash'] as const;
/**
 * Upper end of the UIDs that are listed. Letters above it would escape both `change` and
 * `onServer`.
 */
const LAST = 1e6;

describe.each([
  ['all extensions', undefined],
  ['none', 'IMAP4rev1'],
])('with a server that has %s', (_, capabilities) => {
  const { server, anAccount } = useMailServer(capabilities);
  // Makes the Message-IDs, whose number decides what a letter is: 6@x is even, so `change` leaves
  // it alone once it exists, and divisible by 3, so it has an attachment.
  let letters = 0;
  /** The Message-IDs of letters that were not deleted. */
  const alive = new Set<string>();

  /** Makes a change as another mail program would. Every second letter is left to the simulated user. */
  async function change({ accountId }: StoredAccount): Promise<void> {
    const session = await server.sessions.of(accountId);
    const [path, target] = [pick(FOLDERS), pick(FOLDERS)];
    await session.folderStatusAsync(path);
    const uid = pick(await session.fetchMessagesByUIDAsync(path, 1, LAST))?.uid;
    const [letter] = uid ? await session.identifyManyAsync(path, [uid]) : [];
    const flags = below(8);
    // Also appends when the folder is empty, or when the letter has gone between the listing and
    // the look at its Message-ID.
    if (!uid || !letter || Math.random() < 0.4) {
      const messageId = `${++letters}@x`;
      // Comes before the append: a child could otherwise report the deletion first, and the late
      // `add` would make the test expect a deleted letter.
      alive.add(messageId);
      const attached = 'Content-Disposition: attachment; filename=a.txt\r\n';
      const kind = letters % 3 === 0 ? attached : '';
      const text = `Message-ID: <${messageId}>\r\nSubject: x\r\n${kind}\r\n${'Текст '.repeat(below(3000))}\r\n`;
      await session.appendMessageAsync(path, { content: Buffer.from(text) }, flags);
    } else if (parseInt(letter.messageId) % 2 === 0) return;
    else if (Math.random() < 0.4) await session.storeFlagsByUIDAsync(path, uid, 'StoreFlagsKindSet', flags);
    else {
      // When source and target are the same folder, the letter is deleted instead of moved.
      if (Math.random() < 0.7 && target !== path) await session.moveMessagesAsync(path, uid, target);
      else {
        alive.delete(letter.messageId);
        await session.deleteMessageAsync(path, uid);
      }
      // Without UIDPLUS, two programs that delete in a folder at the same time remove each other's \Deleted flags. Then the
      // letter stays.
      while ((await session.identifyManyAsync(path, [uid])).length > 0)
        await session.deleteMessageAsync(path, uid);
    }
  }

  // One line for each letter, with folder id, UID, flags and full source. `stored` must build its
  // lines in the same format, and both sort them, as neither order means anything.
  async function onServer({ accountId }: StoredAccount): Promise<string[]> {
    const session = await server.sessions.of(accountId);
    const found: string[] = [];
    for (const { id, name } of dataBase.getMessagesFolders(accountId)) {
      const path = name!;
      await session.folderStatusAsync(path);
      for (const { uid, flags } of await session.fetchMessagesByUIDAsync(path, 1, LAST)) {
        const content = await session.fetchMessageByUIDAsync(path, uid);
        found.push(`${id} ${uid} ${flags} ${Buffer.from(content)}`);
      }
    }
    return found.sort();
  }

  async function stored({ accountId }: StoredAccount): Promise<string[]> {
    const query = 'SELECT id, folderId, UID, allFlags FROM Preview WHERE accountId = ? AND localMessage = 0';
    const rows = dataBase.rows<Record<'id' | 'folderId' | 'UID' | 'allFlags', number>>(query, accountId);
    const found = rows.map(async ({ id, folderId, UID, allFlags }) => {
      const content = await dataBase.getSourceMessage(id);
      return `${folderId} ${UID} ${allFlags} ${Buffer.from(content)}`;
    });
    return (await Promise.all(found)).sort();
  }

  const start = (order: 'twice' | 'forever') => {
    const child = fork(program, [order]);
    children.push(child);
    // The child tells which letter it deletes. If it is killed before the server has done so, the
    // letter still exists but is no longer in `alive`.
    child.on('message', ({ deleting }: FromChild) => deleting && alive.delete(deleting));
    return child;
  };

  it('loses and doubles no letter, whenever it is killed', async () => {
    // The server of the other test no longer runs.
    dataBase.run('UPDATE MailAccount SET inactive = 1');
    const accounts = [await anAccount('anna@x'), await anAccount('boris@x')];
    for (let kill = 0; kill < KILLS; kill++) {
      const child = start('forever');
      // The first message shows that the child is at work, so the changes and the kill fall into
      // its run.
      await once(child, 'message');
      for (let left = below(CHANGES_BETWEEN); left > 0; left--) await change(pick(accounts));
      child.kill('SIGKILL');
      await once(child, 'exit');
      if (Math.random() < 0.7) continue;
      // About three rounds in ten get here, with the child gone and the sessions of this process
      // ended before the renumbering.
      await server.sessions.end();
      server.dovecot.renumber(pick(['anna@x', 'boris@x']));
    }
    const suberrors: unknown[] = [];
    // A letter may arrive in an account that was just synced, so sync twice.
    for (let last = 0; last < 2; last++) {
      const child = start('twice');
      child.on('message', (message: FromChild) => suberrors.push(...(message.suberrors ?? [])));
      await once(child, 'exit');
    }
    expect(suberrors).toEqual([]);
    for (const account of accounts) expect(await stored(account)).toEqual(await onServer(account));
    const query =
      'SELECT messageId FROM Preview JOIN MailAccount ON accountId = MailAccount.id WHERE inactive = 0';
    const ids = dataBase.rows<{ messageId: string }>(query).map(({ messageId }) => messageId);
    // Letters outside `alive` are ignored, since a kill may have saved them from deletion. Doubled
    // ones stay in the filtered list and make the comparison fail.
    expect(ids.filter((id) => alive.has(id)).sort()).toEqual([...alive].sort());
    const attached = dataBase.rows<Record<'messageId' | 'counted' | 'stored', string>>(
      `SELECT messageId, containAttachments AS counted, count(Attachment.id) AS stored
       FROM Preview LEFT JOIN Attachment ON previewId = Preview.id GROUP BY Preview.id`,
    );
    // Both the count in the letter's row and the stored attachments must fit: letter 9 needs 1 and
    // 1, letter 10 needs 0 and 0. An attachment stored twice would give 2.
    expect(attached).toEqual(
      attached.map(({ messageId }) => {
        const count = parseInt(messageId) % 3 === 0 ? 1 : 0;
        return { messageId, counted: count, stored: count };
      }),
    );
  });
});
