import { fork } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { bundled } from '../../../../test/bundled';
import type { ErrorMsg } from '../../../types/errors';
import { dataBase } from '../../singletons';
import { useMailServer } from '../mailServer.fixture';

/** More for a thorough trial: MAIL_KILLS=100 npx vitest run killed */
const KILLS = Number(process.env.MAIL_KILLS ?? 6);
const CHANGES = 25;

let program: string;
beforeAll(async () => {
  program = await bundled(join(import.meta.dirname, 'synchronize.fixture.ts'));
});
afterAll(() => rmSync(dirname(program), { recursive: true }));

const below = (limit: number): number => Math.floor(Math.random() * limit);
const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;

const FOLDERS = ['INBOX', 'Archive', 'Drafts', 'Trash'] as const;

describe.each([
  ['all extensions', undefined],
  ['none', 'IMAP4rev1'],
])('with a server that has %s', (_, capabilities) => {
  const { server, anAccount } = useMailServer(capabilities);
  type Account = Awaited<ReturnType<typeof anAccount>>;
  let letters = 0;

  /** What another mail program does in the meantime. */
  async function change({ accountId }: Account): Promise<void> {
    const session = await server.sessions.of(accountId);
    const [path, target] = [pick(FOLDERS), pick(FOLDERS)];
    await session.folderStatusAsync(path);
    const uid = pick(await session.fetchMessagesByUIDAsync(path, 1, 1e6))?.uid;
    const flags = below(8);
    if (!uid || Math.random() < 0.4) {
      const text = `Message-ID: <${++letters}@x>\r\nSubject: x\r\n\r\n${'Текст '.repeat(below(3000))}\r\n`;
      await session.appendMessageAsync(path, { content: Buffer.from(text) }, flags);
    } else if (Math.random() < 0.4) await session.storeFlagsByUIDAsync(path, uid, 'StoreFlagsKindSet', flags);
    else if (Math.random() < 0.7 && target !== path) await session.moveMessagesAsync(path, uid, target);
    else await session.deleteMessageAsync(path, uid);
  }

  async function onServer({ accountId, folders }: Account): Promise<string[]> {
    const session = await server.sessions.of(accountId);
    const found: string[] = [];
    for (const path of FOLDERS) {
      await session.folderStatusAsync(path);
      for (const { uid, flags } of await session.fetchMessagesByUIDAsync(path, 1, 1e6)) {
        const content = await session.fetchMessageByUIDAsync(path, uid);
        found.push(`${folders[path]} ${uid} ${flags} ${Buffer.from(content)}`);
      }
    }
    return found.sort();
  }

  async function stored({ accountId }: Account): Promise<string[]> {
    const query = 'SELECT id, folderId, UID, allFlags FROM Preview WHERE accountId = ?';
    const rows = dataBase.rows<Record<'id' | 'folderId' | 'UID' | 'allFlags', number>>(query, accountId);
    const found = rows.map(async ({ id, folderId, UID, allFlags }) => {
      const content = await dataBase.getSourceMessage(id);
      return `${folderId} ${UID} ${allFlags} ${Buffer.from(content)}`;
    });
    return (await Promise.all(found)).sort();
  }

  it('holds what the server holds, whenever it was killed', async () => {
    // The server of the other trial is gone.
    dataBase.run('UPDATE MailAccount SET inactive = 1');
    const accounts = [await anAccount('anna@x'), await anAccount('boris@x')];
    for (let kill = 0; kill < KILLS; kill++) {
      const child = fork(program, ['Infinity']);
      await once(child, 'message');
      for (let left = below(2 * CHANGES); left > 0; left--) await change(pick(accounts));
      child.kill('SIGKILL');
      await once(child, 'exit');
      if (Math.random() < 0.7) continue;
      await server.sessions.end();
      server.dovecot.renumber(pick(['anna@x', 'boris@x']));
    }
    const suberrors: ErrorMsg[] = [];
    const last = fork(program, ['2']);
    last.on('message', (message: { suberrors?: ErrorMsg[] }) => suberrors.push(...(message.suberrors ?? [])));
    await once(last, 'exit');
    expect(suberrors).toEqual([]);
    for (const account of accounts) expect(await stored(account)).toEqual(await onServer(account));
  });
});
