import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { userInfo } from 'node:os';
import type { MailServer } from '../platform/mail/connection/MailServer';
import type { Dovecot } from '../platform/mail/test/dovecot';
import { openDataFolder } from '../src/backend/dataFolder';
import { fetchMailWithImapForAllFolders } from '../src/backend/mail/sync/imap/fetchMailWithImapForAllFolders';
import type { AccountSyncResult } from '../src/backend/mail/sync/pop3/fetchMailWithPop3';
import { initialSynchronization } from '../src/backend/mail/sync/initialSynchronization';
import { dataBase } from '../src/backend/singletons';

const FOLDERS = 40;
const TEXT = 'Просим подписать договор до пятницы. ';

/** Writes letters of 1 to 15 KB directly to the server's storage, and creates `FOLDERS` empty folders beside the inbox. */
export function fillMailbox({ folder }: Dovecot, user: string, letters: number): void {
  const mailbox = join(folder, 'mail', user);
  for (const name of ['', ...Array.from({ length: FOLDERS }, (_, index) => `.Folder${index}`)])
    for (const part of ['cur', 'new', 'tmp']) mkdirSync(join(mailbox, name, part), { recursive: true });
  for (let number = 1; number <= letters; number++) {
    const date = new Date(Date.UTC(2024, 0, 1) + number * 600_000).toUTCString();
    const header = [
      `Message-ID: <${number}@x>`,
      `Date: ${date}`,
      `From: Anna <anna${number % 500}@x>`,
      `To: boris@x`,
      `Subject: Letter ${number}`,
      ...(number % 4 === 0 ? [`In-Reply-To: <${number - 2}@x>`, `References: <${number - 2}@x>`] : []),
      'Content-Type: text/plain; charset=utf-8',
    ];
    const text = TEXT.repeat(15 + ((number * 37) % 200));
    writeFileSync(join(mailbox, 'cur', `${1e9 + number}.x:2,S`), `${header.join('\r\n')}\r\n\r\n${text}\r\n`);
  }
  if (userInfo().uid === 0) execFileSync('chown', ['-R', 'dovecot', mailbox]);
}

/** Measures the first sync of a new account, and then further syncs that find no new letters. */
export async function synchronize(
  { username: email, port, password }: MailServer,
  isFar: boolean,
): Promise<void> {
  await openDataFolder();
  const { lastInsertRowid: accountId } = dataBase.run(
    `INSERT INTO MailAccount (email, imapServer, imapPort, password) VALUES (?, 'localhost', ?, ?)`,
    email,
    port,
    password,
  );
  const measure = async (
    what: string,
    run: () => Promise<AccountSyncResult>,
    describe = (_letters: number, ms: number) => `${Math.round(ms)} ms`,
  ) => {
    const start = performance.now();
    const { result } = await run();
    const elapsed = performance.now() - start;
    console.log(what.padEnd(44) + describe(result.messagesRecieved, elapsed).padStart(24));
  };
  const run = (isFast: boolean) => () => fetchMailWithImapForAllFolders(accountId, isFast, {});
  await measure('the newest letters of a new account', () => initialSynchronization(accountId, true, 20));
  await run(true)();
  await measure(isFar ? 'all others, from a server 40 ms away' : 'all others', run(false), (letters, ms) => {
    const memory = Math.round(process.resourceUsage().maxRSS / 1024);
    return `${Math.round((letters / ms) * 1000)} a second, ${memory} MB`;
  });
  await measure(`no news in ${FOLDERS} folders, a fast run`, run(true));
  if (isFar) return;
  await measure('the same, a full run', run(false));
}
