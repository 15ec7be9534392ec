import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { IMAPSession } from '../../platform/mail/imap/IMAPSession';
import { Dovecot } from '../../platform/mail/test/dovecot';
import { startSmtp } from '../../platform/mail/test/smtpServer';
import { newMailing } from '../../src/components/mailAccounts/mailings/mailingForm';
import type { MailAccountRecord } from '../../src/types/mailAccount';
import type { MailingSettings } from '../../src/types/mailRules';
import { callWorker } from './requests';

const FOLDERS = ['Sent', 'Drafts', 'Trash', 'Archive'] as const;

/** Settings of a mailing that sends files from the folder "new" to Boris and then moves them to "done". */
export const mailingFrom = (root: string): MailingSettings => ({
  ...newMailing([]),
  foldersPaths: [{ value: join(root, 'new') }],
  recipients: [{ email: 'boris@office.ru' }],
  messageText: '[filename]',
  sentFileActions: 'move',
  folderPathForProcessed: join(root, 'done'),
});

/** Starts an IMAP and an SMTP server. Any address can be used: letters to it are delivered to its inbox. */
export async function startMailServers(settings?: string) {
  const dovecot = await Dovecot.start({ settings });
  const sessions: IMAPSession[] = [];

  /** Returns a session like that of another mail program. Opens a new one if the last was closed after an idle minute. */
  function mailbox(email: string): IMAPSession {
    const known = sessions.find(({ server, isDisconnected }) => server.username === email && !isDisconnected);
    if (known) return known;
    const session = new IMAPSession(dovecot.server(email));
    sessions.push(session);
    return session;
  }
  const put = (email: string, content: Uint8Array, folder = 'INBOX', flags = 0) =>
    mailbox(email).appendMessageAsync(folder, { content }, flags);
  let gate: Promise<unknown> = Promise.resolve();
  const smtp = await startSmtp({
    deliver: async ({ to, source }) => {
      await gate;
      await Promise.all(to.map((email) => put(email, source)));
    },
  });

  /** Delays all letters until the returned function is called. With a promise that rejects, the server refuses the letters. */
  function holdLetters(): (verdict?: Promise<void>) => void {
    let open!: (verdict?: Promise<void>) => void;
    gate = new Promise<void>((resolve) => (open = (verdict) => resolve(verdict)));
    return open;
  }

  /** Returns account settings as the user would enter them in the form. */
  function accountOf(email: string, name: string): MailAccountRecord {
    const encryption = 'Не использовать';
    const { hostname: server, port, password } = dovecot.server(email);
    const outgoing = { server, port: String(smtp.server(email).port), encryption };
    return {
      mailAccountConnectionParams: {
        mail: email,
        login: '',
        password,
        name,
        syncPeriod: 0,
        incoming: { protocol: 'imap', server, port: String(port), encryption },
        outgoing,
        mailFolders: {},
        capabilityCreateSpecialUse: false,
      },
      mailAccountSafetyParams: { inDecryptedForm: true },
      mailAccountCommonParams: { markAsRead: true, sendNoticeRead: 'request' },
      mailAccountSignParams: [],
    };
  }

  /** Adds an account to the program and fetches its letters. Returns the id of the account. */
  async function addAccount(
    page: Page,
    email: string,
    name: string,
    changes: Partial<MailAccountRecord> = {},
  ) {
    const session = mailbox(email);
    for (const folder of FOLDERS)
      await session.createSpecialFolder(folder, SPECIAL_USE[folder]).catch(() => {});
    const connectionParams = { ...accountOf(email, name), ...changes };
    const id = await callWorker(page, 'saveMailConnectionProfile', { connectionParams, editMode: false });
    await callWorker(page, 'mailInitialSync', { accountId: id });
    return id;
  }

  return {
    dovecot,
    smtp,
    mailbox,
    put,
    holdLetters,
    accountOf,
    addAccount,
    async stop() {
      await Promise.all(sessions.map((session) => session.disconnectAsync()));
      await smtp.stop();
      await dovecot.stop();
    },
  };
}

const SPECIAL_USE = { Sent: 32, Drafts: 512, Trash: 256, Archive: 4096 } as const;
