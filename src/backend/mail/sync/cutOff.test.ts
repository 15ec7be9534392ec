/*
 * Checks that later syncs complete what a killed one has left half done. In each round, a signed
 * letter with a file and a read receipt for it are put on the server, a child process syncs and
 * kills itself one write later than in the round before, and this process syncs again. The rounds
 * share one account and one rule, so ids and senders carry the round number to keep their results
 * apart.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { signMessage } from '../../../../platform/mail/smime/protectMessage';
import { buildBundle } from '../../../../test/buildBundle';
import { dataBase } from '../../singletons';
import { useSenders } from '../sending/senders.fixture';
import { synchronizeAllMailAccounts } from './synchronizeAllMailAccounts';

const { service, aSender } = useSenders();
let program = '';
beforeAll(async () => void (program = await buildBundle(join(import.meta.dirname, 'cutOff.fixture.ts'))));
afterAll(() => rmSync(dirname(program), { recursive: true }));

/**
 * The line break that ends the first entry and the one that joins the entries make the empty line
 * between headers and body.
 */
const WITH_FILE = [
  'Content-Type: multipart/mixed; boundary=b\r\n',
  '--b\r\nContent-Type: text/plain; name=act.txt\r\nContent-Disposition: attachment\r\n\r\nact\r\n--b--\r\n',
];

/** A read receipt for the letter `id`. */
const noticeOf = (id: string): string[] => [
  `In-Reply-To: <${id}>`,
  'From: karl@x',
  'Content-Type: multipart/report; boundary=b; report-type=disposition-notification\r\n',
  '--b\r\nContent-Type: message/disposition-notification\r\n\r\nDisposition: x; displayed\r\n--b--\r\n',
];

it('gives letters all that belongs to them and answers them once, wherever the program was killed', async () => {
  const { accountId, session } = await aSender('anna@x');
  const folder = mkdtempSync(join(tmpdir(), 'cut-off-'));
  const put = async (id: string, lines: readonly string[], isSigned = false) => {
    const letter = { content: Buffer.from([`Message-ID: <${id}>`, 'To: anna@x', ...lines].join('\r\n')) };
    const content = isSigned ? await signMessage(letter, service.ivan.x509!, folder) : letter;
    await session.appendMessageAsync('INBOX', content, 0);
  };
  // This letter is fetched before the rule exists, so the rounds start from a folder that has been
  // synced once.
  await put('first@x', ['', 'x']);
  await synchronizeAllMailAccounts(true);
  const action = { autoReply: true, autoReplyMessage: 'x' };
  dataBase.setMailProcessingRules(accountId, [
    {
      id: '1',
      enable: true,
      name: 'x',
      conditions: [{ type: 'allIncoming', value: '', contacts: [] }],
      action,
    },
  ]);
  let wasKilled = true;
  // With 0 the child dies right after its first counted write, with 2 after the third; a whole
  // transaction counts as one. The round that the child survives is the last, and it is checked
  // too.
  for (let writes = 0; wasKilled; writes++) {
    const [asked, notice] = [`${writes}@x`, `notice${writes}@x`];
    await put(asked, [`From: karl${writes}@x`, ...WITH_FILE], true);
    await put(notice, noticeOf(asked));
    const child = spawn(process.execPath, [program, String(writes)], {
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    // The second value of `exit` is the signal, which is null when the child ends by itself.
    wasKilled = (await once(child, 'exit'))[1] === 'SIGKILL';
    // As if the letter had been stored before this process started.
    dataBase.run("UPDATE Preview SET verifyTime = '2024'");
    await synchronizeAllMailAccounts(true);
    // The second sync must change nothing: another answer or attachment row would break the counts
    // below.
    await synchronizeAllMailAccounts(true);
    const stored = dataBase.rows(
      `SELECT containAttachments, signerCert <> '' AS hasSigner, recipientsOfReadReport <> '' AS isRead,
         (SELECT count(*) FROM Attachment WHERE previewId = Preview.id) AS attached
       FROM Preview WHERE messageId = ?`,
      asked,
    );
    expect([writes, stored]).toEqual([
      writes,
      [{ containAttachments: 1, hasSigner: 1, isRead: 1, attached: 1 }],
    ]);
    // Rules may go on after the sync has returned, so answers are counted only when no letter
    // waits for them.
    await expect.poll(() => dataBase.getLettersForRules(accountId, 1)).toEqual([]);
    const answers = service.smtp.letters.filter(({ to }) => to.includes(`karl${writes}@x`));
    expect([writes, answers.length]).toEqual([writes, 1]);
  }
});
