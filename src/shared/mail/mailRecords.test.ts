/*
 * Checks the conversions between stored rows and the records that the window works with. An
 * account is turned into a row and read back, so one expectation covers both directions; stored
 * previews are turned into letters, and a new letter is begun from a few known fields. The
 * builders supply the columns that a test does not care about, and each test overrides only those
 * it is about.
 */
import { expect, it, vi } from 'vitest';
import type { MailAccountProfile, MailAccountRecord } from '../../types/mailAccount';
import type { StoredPreview } from '../../types/messagePreview';
import { fillAccountFromProfile, fillProfileFromAccount, initNewMessage, previewToMail } from '..';

/**
 * Some values come back changed: 'POP' is not equal to 'pop' and is stored as imap, and the Sent
 * folder, which is not required, becomes local.
 */
const account: MailAccountRecord = {
  id: 3,
  mailAccountConnectionParams: {
    mail: 'anna@office.ru',
    password: 'secret',
    incoming: { protocol: 'POP', server: 'imap.office.ru', port: '993', encryption: 'SSL/TLS принудительно' },
    outgoing: { server: 'smtp.office.ru' },
    mailFolders: {
      Sent: { flag: 32, name: 'Sent', required: false, enabled: false, changed: true, location: 'server' },
    },
  },
  mailAccountSafetyParams: { certificate: { subjectName: "CN=Д'Артаньян" }, eraseMailFromServer: true },
};
/**
 * The changes are laid over the finished row, so a test can put in raw column values that the
 * conversion itself would not write, such as broken JSON.
 */
const stored = (changes: Partial<MailAccountProfile> = {}) =>
  ({ ...fillProfileFromAccount(account), ...changes }) as MailAccountProfile;

it('gives a stored account back as it was edited', () => {
  const [read] = fillAccountFromProfile([stored({ noticeRead: 2, markAsRead: 2 })]);
  expect(read).toMatchObject({
    id: 3,
    mailAccountConnectionParams: {
      mail: 'anna@office.ru',
      // The default period of three months.
      syncPeriod: 7_776_000,
      incoming: { protocol: 'imap', port: '993', encryption: 'SSL/TLS принудительно' },
      outgoing: { server: 'smtp.office.ru', port: undefined },
      mailFolders: { Sent: { location: 'local', changed: false } },
    },
    mailAccountSafetyParams: { certificate: { subjectName: 'CN=ДАртаньян' }, eraseMailFromServer: true },
    mailAccountCommonParams: { noticeRead: true, markAsRead: false },
    mailProcessingRules: [],
  });
  expect(fillAccountFromProfile([stored({ otherParams: '', certificate: null })])).toHaveLength(1);
  for (const signParams of [null, '', 'null', '{}'])
    expect(fillAccountFromProfile([stored({ signParams })])).toMatchObject([{ mailAccountSignParams: [] }]);
  // The first row is intact, yet nothing is returned: one broken row fails the whole call.
  expect(() => fillAccountFromProfile([stored(), stored({ otherParams: '{' })])).toThrow(SyntaxError);
});

const row = (changes: Partial<StoredPreview>) =>
  ({ id: 5, to: '', cc: '', plainText: 'а'.repeat(1000), references: [], ...changes }) as StoredPreview;

it('makes letters for the window from stored ones, whatever their certificate says', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const [first, draft] = previewToMail([
    row({
      id: undefined,
      cc: 'a@x, Борис <b@x>',
      signerCert: '{"hash":"ab"}',
      isEncrypted: 1,
      verifyStatus: 2,
    }),
    row({ isDraft: 1, to: null, signerCert: '{' }),
  ]);
  expect(first).toMatchObject({
    id: 0,
    To: [''],
    Cc: ['a@x', 'Борис <b@x>'],
    Bcc: [],
    certificate: { hash: 'ab' },
    isDecrypted: true,
    verifyStatus: true,
  });
  // Only the letter that is no draft has its preview cut to 400 characters.
  expect([first!.preview.length, draft!.preview.length]).toEqual([400, 1000]);
  // The broken certificate costs the draft only its certificate, not the letter.
  expect([draft!.id, draft!.To, draft!.certificate]).toEqual([5, undefined, undefined]);
});

it('begins a letter with what is known of it', () => {
  const letter = initNewMessage({ Message_ID: '1@x', profileId: 3, To: ['a@x'], enableReadReport: true });
  expect(letter).toMatchObject({ id: 0, Folder_ID: 1, To: ['a@x'], Cc: [], enableReadReport: true });
  // Asks for the key itself, because a comparison with undefined would also pass for a key that
  // holds undefined.
  expect([letter.content, 'chosenGroupId' in letter]).toEqual(['<p></p>\n', false]);
});
