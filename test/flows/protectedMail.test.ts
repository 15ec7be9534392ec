/*
 * Takes one letter from draft to opened mail, driving the running program through its worker
 * functions against a local IMAP and SMTP server. The SMTP server hands its letters back to the
 * IMAP server, so what Anna's account sends can be fetched by Boris's account in the same program.
 * The letter grows from `message` through `draft` and `letter` to `order`, each spreading the one
 * before. The steps build on each other: the certificate must exist before the accounts, and the
 * draft must be saved before it is sent.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { IMAPSession } from '../../platform/mail/imap/IMAPSession';
import { Dovecot } from '../../platform/mail/test/dovecot';
import { startSmtp } from '../../platform/mail/test/smtpServer';
import { initNewMessage } from '../../src/shared/mail/mailMessages';
import { addLetterToCid } from '../../src/shared/mail/cidAddress';
import type { PkiItem } from '../../src/types/pkiItem';
import { callWorker } from './requests';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
let page: Page;
let dovecot: Dovecot;
let smtp: Awaited<ReturnType<typeof startSmtp>>;
beforeAll(async () => {
  dovecot = await Dovecot.start();
  smtp = await startSmtp({
    // The envelope is ignored: whatever is sent lands in Boris's INBOX.
    deliver: async ({ source }) => {
      const session = new IMAPSession(dovecot.server('boris@x'));
      await session.appendMessageAsync('INBOX', { content: source }, 0);
      await session.disconnectAsync();
    },
  });
  page = await station.start();
});
// The program ends before the servers it is connected to.
afterAll(async () => {
  await station.end();
  await smtp.stop();
  await dovecot.stop();
});

/**
 * Without `certificate` the account has none of its own. The initial sync is awaited, so that the
 * folders are there when `lettersIn` looks for them.
 */
async function anAccount(mail: string, certificate?: PkiItem): Promise<number> {
  const { password, port } = dovecot.server(mail);
  const accountId = await callWorker(page, 'saveMailConnectionProfile', {
    editMode: false,
    connectionParams: {
      mailAccountConnectionParams: {
        ...{ mail, password, name: mail },
        incoming: { server: 'localhost', port: String(port) },
        outgoing: { server: 'localhost', port: String(smtp.server(mail).port) },
      },
      mailAccountSafetyParams: { certificate, inDecryptedForm: true },
    },
  });
  await callWorker(page, 'mailInitialSync', { accountId });
  return accountId;
}

/**
 * Finds the folder by its flag, so its name on the server does not matter. It throws if no folder
 * has the flag, and returns at most 9 letters.
 */
async function lettersIn(accountId: number, kind: 'Inbox' | 'Drafts' | 'SentMail') {
  const folders = await callWorker(page, 'getAllMailFolders', accountId);
  const { id } = folders.find(({ parsedFlags }) => parsedFlags[kind])!;
  return callWorker(page, 'getMessages', { accountId, folderId: id, offset: 0, count: 9 });
}

it('sends a signed and encrypted letter from one account, and opens it in the other', async () => {
  const names = { '2_5_4_3': 'Анна' };
  const key = { digitalSignature: true, keyEncipherment: true, containerName: 'ключ' };
  await callWorker(page, 'certificateRequest', {
    certificateRequests: names,
    CRKeyParametres: key,
    selfSigned: true,
  });
  const { data: [own] = [] } = await callWorker(page, 'getCerts', true);
  const [anna, boris] = [await anAccount('anna@x', own), await anAccount('boris@x')];
  const path = join(station.home, 'счёт.pdf');
  writeFileSync(path, 'PDF');
  const attaches = [{ name: 'счёт.pdf', path }];
  const message = {
    ...initNewMessage({ profileId: anna, Message_ID: '1@host', To: ['boris@x'] }),
    Subject: 'Счёт',
  };
  const draft = { message, attaches, sign: false, encrypted: false, isDraft: true };
  const saved = await callWorker(page, 'saveMessageDraft', draft);
  expect(await lettersIn(anna, 'Drafts')).toMatchObject([{ subject: 'Счёт' }]);

  const picture = readFileSync(join('resources', 'public', 'logo256.png'));
  const logo = {
    name: 'logo.png',
    content: picture.toString('base64'),
    size: picture.length,
    contentId: 'logo',
  };
  // The later `message` and `attaches` replace those of the draft. The id of the saved draft is
  // kept, so that sending concerns that draft, which must then leave Drafts.
  const letter = {
    ...draft,
    message: { ...message, id: saved.data!.msgId!, content: '<p>Оплатите</p><img src="cid:logo">' },
    attaches: [...attaches, logo],
  };
  // Boris has no certificate in his account. The letter is encrypted for Anna's, whose key was
  // made on this workstation, so it can be opened in his account too.
  const order = { ...letter, sign: true, encrypted: true, recipients: [own!], isDraft: false };
  expect(await callWorker(page, 'sendMessage', order)).toEqual({ data: { status: true, suberrors: [] } });
  await waitFor(async () => (await lettersIn(anna, 'Drafts')).length === 0, 'the draft to go');
  expect(await lettersIn(anna, 'SentMail')).toMatchObject([{ subject: 'Счёт', verifyStatus: 1 }]);

  await callWorker(page, 'syncMail');
  // If another sync was already running, it may have passed Boris's inbox. Then the letter arrives later.
  const received = await waitFor(async () => (await lettersIn(boris, 'Inbox'))[0], 'the letter to come');
  expect(received).toMatchObject({
    subject: 'Счёт',
    plainText: 'Оплатите',
    decryptStatus: 1,
    verifyStatus: 1,
  });
  // Attachments come back as base64: "PDF" is "UERG".
  const content = Buffer.from('PDF').toString('base64');
  expect(await callWorker(page, 'getAttachments', received.id)).toMatchObject([
    { filename: 'счёт.pdf', content },
    { contentId: 'logo' },
  ]);
  // The page loads the picture from the main process, although only the backend worker has decrypted the letter.
  const width = await page.evaluate(
    async (source) => {
      // `decode()` rejects if the picture cannot be loaded, so a broken link ends the test here
      // and not with a width of 0.
      const shown = Object.assign(new Image(), { src: source });
      await shown.decode();
      return shown.naturalWidth;
    },
    addLetterToCid('cid:logo', received.id),
  );
  expect(width).toBe(256);
});
