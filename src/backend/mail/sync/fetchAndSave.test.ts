/*
 * Checks that a letter which the server refuses does not keep the next one from being stored with
 * its files. Both go through the real fetching and storing code, and only the first call of
 * `fetchLetters` is replaced, to make UID 1 fail. Then an attachment's file is deleted from the
 * disk, and reading the attachments again must give the same content.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import { dataBase } from '../../singletons';
import { getAttachments } from '../letters/attachments';
import { useMailServer } from '../mailServer.fixture';
import { openFolder, serverFolder } from '../server/serverFolders';
import { fetchAndSaveImapMessages } from './fetchAndSave';

type Account = Awaited<ReturnType<ReturnType<typeof useMailServer>['anAccount']>>;

/**
 * Makes the Message-IDs unique. It is not the UID: `WITH_FILES` takes 1 when the module loads, but
 * is appended second and gets UID 2.
 */
let letters = 0;
const aLetter = (text: string, ...fields: string[]): string =>
  [`Message-ID: <${++letters}@x>`, ...fields, '', text].join('\r\n');

const WITH_FILES = aLetter(
  [
    '--b',
    'Content-Type: text/html',
    '',
    '<p>Акт</p><img src="cid:logo">',
    '--b',
    'Content-Type: image/png',
    'Content-ID: <logo>',
    '',
    'picture',
    '--b',
    'Content-Type: text/plain; name=akt.txt',
    'Content-Disposition: attachment',
    '',
    'text of the act',
    '--b--',
    '',
  ].join('\r\n'),
  'Subject: =?utf-8?B?0JDQutGC?=',
  'Content-Type: multipart/mixed; boundary=b',
);

const { anAccount } = useMailServer();

async function fetchAll({ session, folders }: Account, name: 'INBOX' | 'Archive' = 'INBOX') {
  const folder = serverFolder(folders[name])!;
  // `uidNext` is above the UIDs in use, so the range from 1 covers the whole folder.
  const { uidNext } = await openFolder(session, folder);
  const entries = await session.fetchMessagesByUIDAsync(name, 1, uidNext);
  return fetchAndSaveImapMessages(session, folder, entries);
}

describe('letters of a folder', () => {
  it('are stored with what belongs to them, whatever becomes of others', async () => {
    const anna = await anAccount('anna@x');
    for (const text of [aLetter('Утеряно'), WITH_FILES])
      await anna.session.appendMessageAsync('INBOX', { content: Buffer.from(text) }, 1);
    const refused = new MailError('refused', 'письмо повреждено');
    vi.spyOn(anna.session, 'fetchLetters').mockImplementationOnce(async function* (...asked) {
      yield { uid: 1, error: refused };
      // This call meets the spy again, but the replacement was good for one call only, so it
      // reaches the real method and fetches UID 2.
      yield* anna.session.fetchLetters(asked[0], [2], asked[2]);
    });
    const [lost, stored] = await fetchAll(anna);
    // A failure that is neither `gone` nor `busy` becomes a suberror of its own letter, and the
    // loop goes on to the next.
    expect(lost).toMatchObject({ suberrors: [{ text: 'fetchAndSaveMessageByUid: письмо повреждено' }] });
    expect(stored).toMatchObject({ suberrors: [], recievedInfo: [{ from: '', subject: 'Акт' }] });
    const id = stored!.previewId!;
    expect(dataBase.getPreviewById(id)).toMatchObject({ UID: 2, isViewed: 1, containAttachments: 1 });
    // Both files are listed, though `containAttachments` is 1: the inline logo is not counted
    // there.
    const files = [{ filename: 'akt.txt' }, { contentId: 'logo' }];
    const attachments = await getAttachments(id);
    expect(attachments).toMatchObject(files);
    rmSync(join(DEFAULT_ATTACHMENTS_DIR, attachments[0]!.contentPath!));
    const again = await getAttachments(id);
    expect(again).toMatchObject(files);
    expect(again.map(({ content }) => content)).toEqual(attachments.map(({ content }) => content));
  });
});
