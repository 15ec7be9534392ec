/**
 * Measures operations with a letter of 140 MB, and the sync of an account with 50,000 letters. Each operation runs in a separate
 * process, to determine its peak memory. An empty process is shown for comparison.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, openSync, readFileSync, rmSync, statSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { configureProvider } from '../platform/crypto';
import { testWorld } from '../platform/crypto/test/openssl';
import { aProviderFolder, installHolder } from '../platform/crypto/test/providerFolder';
import type { MailServer } from '../platform/mail/connection/MailServer';
import { IMAPSession } from '../platform/mail/imap/IMAPSession';
import { composeMessage } from '../platform/mail/mime/composeMessage';
import type { LetterSource } from '../platform/mail/mime/LetterSource';
import { parseMessage } from '../platform/mail/parseMessage';
import { POPSession } from '../platform/mail/pop3/POPSession';
import { encryptMessage, signMessage } from '../platform/mail/smime/protectMessage';
import { SMTPAsyncSession } from '../platform/mail/smtp/SMTPAsyncSession';
import { Dovecot } from '../platform/mail/test/dovecot';
import { startSmtp } from '../platform/mail/test/smtpServer';
import { withLatency } from './withLatency';
import { fillMailbox, synchronize } from './measureSync';

/**
 * Base64 turns 3 bytes into 4, which makes 136 MB of these 102 MB. With the line breaks, the
 * letter reaches about 140 MB.
 */
const ATTACHED = 102_000_000;
const LETTERS = 50_000;

/**
 * Travels to the child processes as JSON in an environment variable, so it may contain only plain
 * data.
 */
interface Order {
  readonly folder: string;
  readonly letter: string;
  readonly imap: MailServer;
  readonly pop3: MailServer;
  readonly smtp: MailServer;
}

/**
 * Used twice: `run` prepares the letter for the other operations with it, and one operation
 * measures it. That measurement therefore includes writing the attachment.
 */
async function compose(folder: string): Promise<string> {
  const file = join(folder, 'attached.bin');
  const target = openSync(file, 'w');
  // Writes blocks of 1 MB, 102 in total, so the attachment never lies in memory as a whole and
  // does not raise the measured peak.
  const block = Buffer.alloc(1_000_000, 'договор ');
  for (let size = 0; size < ATTACHED; size += block.length) writeSync(target, block);
  const header = {
    date: new Date(),
    sender: 'anna@x',
    from: 'anna@x',
    to: ['boris@x'],
    cc: [],
    replyTo: [],
    subject: 'Большое письмо',
    userAgent: 'bench',
    messageID: '1@x',
    inReplyTo: [],
    references: [],
  };
  const message = {
    header,
    textBody: 'x',
    attachments: [{ file, filename: 'a.bin' }],
    relatedAttachments: [],
  };
  return fileOf(await composeMessage(message, folder));
}

/**
 * The cast is not checked at run time. It relies on the composed letter being stored in a file.
 */
const fileOf = (letter: LetterSource): string => (letter as { file: string }).file;

/**
 * Sets up the provider itself, because each operation runs in a fresh process. The letter is
 * encrypted for the same holder who signs it, so the installed key can open it again when it is
 * read.
 */
async function protect({ folder, letter }: Order) {
  const world = testWorld();
  configureProvider(aProviderFolder());
  installHolder(world.ivan);
  const pem = readFileSync(world.ivan.certificateFile, 'latin1');
  const signed = await signMessage({ file: letter }, pem, folder);
  const encrypted = await encryptMessage(signed, [pem], 'kupCheckKeyEnc', folder);
  return parseMessage(encrypted, folder);
}

/**
 * The keys are both the printed names and the values of WAY. Their order matters: the letter must
 * be put into the INBOX before the two fetch operations can find it there.
 */
const OPERATIONS: Readonly<Record<string, (order: Order) => Promise<unknown>>> = {
  'nothing at all': async () => undefined,
  'written with its attachment': ({ folder }) => compose(folder),
  'put into a folder (IMAP)': ({ imap, letter }) =>
    new IMAPSession(imap).appendMessageAsync('INBOX', { file: letter }, 0),
  'fetched (IMAP)': ({ imap, folder }) =>
    new IMAPSession(imap).fetchMessageToFileAsync('INBOX', 1, join(folder, `${process.pid}`)),
  'fetched (POP3)': async ({ pop3, folder }) => {
    // POP3 needs this order: the messages can be listed only after the login, and the listed entry
    // is needed to fetch the letter.
    const session = new POPSession(pop3);
    await session.connect();
    await session.login();
    const [message] = await session.fetchMessages();
    await session.fetchMessage(message!, folder);
    await session.disconnect();
  },
  read: ({ letter, folder }) => parseMessage({ file: letter }, folder),
  'signed, encrypted and read': protect,
  sent: ({ smtp, letter }) =>
    new SMTPAsyncSession(smtp).sendMessageOperation('anna@x', ['boris@x'], { file: letter }, false),
};

/** Runs one operation in the child process. Prints its time in milliseconds and the peak memory in kilobytes. */
async function runOperation(way: string, order: Order): Promise<void> {
  // The clock starts after the modules are loaded, but the peak memory covers the whole process.
  // That is why the row "nothing at all" is needed for comparison.
  const start = performance.now();
  await OPERATIONS[way]!(order);
  const elapsed = performance.now() - start;
  // The parent parses the entire output as JSON, so an operation must not print anything else to
  // stdout.
  process.stdout.write(JSON.stringify([elapsed, process.resourceUsage().maxRSS]));
}

async function measure(way: string, order: Order): Promise<void> {
  const env = { ...process.env, WAY: way, ORDER: JSON.stringify(order) };
  const child = spawn(process.execPath, [process.argv[1]!], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  let output = '';
  child.stdout.on('data', (text) => (output += text));
  // Waits for "close" and not for "exit", because output may still arrive after the process has
  // ended.
  await once(child, 'close');
  // A child that fails prints no result. Parsing the empty output then throws, which ends the
  // whole benchmark; its error message has already appeared through the inherited stderr.
  const [elapsed, size] = JSON.parse(output) as [number, number];
  console.log(
    way.padEnd(32) +
      `${(elapsed / 1000).toFixed(1)} s`.padStart(10) +
      `${Math.round(size / 1024)} MB`.padStart(10),
  );
}

/**
 * The number of letters is also the name of the user, such as "50000@x", so accounts of different
 * sizes get separate mailboxes. `away` is the delay there and back; with 0 the server is reached
 * directly.
 */
async function measureAccount(dovecot: Dovecot, home: string, count: number, away = 0): Promise<void> {
  const user = `${count}@x`;
  fillMailbox(dovecot, user, count);
  console.log(`\nan account with ${count} letters`);
  const near = dovecot.server(user);
  // Half of the delay for each direction.
  const ACCOUNT = JSON.stringify(away ? await withLatency(near, away / 2) : near);
  // The child gets this new, empty folder as its home, so it cannot find data from an earlier
  // sync. An existing folder would cause an error.
  mkdirSync(home);
  const child = spawn(process.execPath, [process.argv[1]!], {
    env: { ...process.env, HOME: home, TMPDIR: home, ACCOUNT, IS_FAR: away ? 'yes' : '' },
    // The sync reports its progress over IPC.
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  await once(child, 'close');
}

async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'mail-bench-'));
  const [dovecot, smtp] = [await Dovecot.start(), await startSmtp()];
  try {
    // Composed once in the parent, so its cost does not appear in the operations that only use the
    // letter.
    const letter = await compose(folder);
    const order: Order = {
      folder,
      letter,
      imap: dovecot.server('anna@x'),
      pop3: dovecot.server('anna@x', 'pop3'),
      smtp: smtp.server('anna@x'),
    };
    console.log(
      `a letter of ${Math.round(statSync(letter).size / 1e6)} MB`.padEnd(32) +
        'time'.padStart(10) +
        'memory'.padStart(10),
    );
    // Strictly one after the other, because later operations need the results of earlier ones and
    // parallel ones would slow each other down.
    for (const way of Object.keys(OPERATIONS)) await measure(way, order);
    await measureAccount(dovecot, join(folder, 'near'), LETTERS);
    // 5000 letters with a delay of 40 ms there and back, which is 20 ms in each direction.
    await measureAccount(dovecot, join(folder, 'far'), LETTERS / 10, 40);
  } finally {
    await Promise.all([dovecot.stop(), smtp.stop()]);
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * The environment decides the role of this process: ACCOUNT means a sync, WAY with ORDER a single
 * operation, and neither means the parent that starts the others.
 */
const { WAY, ORDER, ACCOUNT, IS_FAR } = process.env;
if (ACCOUNT) await synchronize(JSON.parse(ACCOUNT) as MailServer, Boolean(IS_FAR));
else await (WAY && ORDER ? runOperation(WAY, JSON.parse(ORDER) as Order) : run());
// Ends the process even if a connection is still open, which would otherwise keep it alive and
// leave the parent waiting for "close".
process.exit();
