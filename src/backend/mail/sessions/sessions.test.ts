/*
 * Checks how account settings and stored options become the server settings of a session, and how
 * mail errors become texts for the user. The data folder is opened before all tests, because each
 * session reads its options from the database. The first test only inspects unconnected sessions;
 * the second logs in to a scripted server, which is closed after each test.
 */
import { afterEach, beforeAll, expect, it } from 'vitest';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { openDataFolder } from '../../dataFolder';
import { dataBase } from '../../singletons';
import { addressesToString } from './addressesToString';
import {
  connectionTypeFromString,
  startImapSession,
  startPopSession,
  startSmtpSession,
} from './startSession';
import { mailCodeToDescription, sessionLoginIfNeeded, sessionStoreFlagsByUID } from './statuses';

beforeAll(() => openDataFolder());
afterEach(closeScripted);

/**
 * The empty `login` makes the e-mail address the user name of the incoming server.
 */
const account = {
  email: 'anna@office.ru',
  login: '',
  password: 'secret',
  imapServer: 'localhost',
  imapPort: 143,
  imapConnectionType: 'SSL/TLS при обнаружении',
  smtpServer: 'smtp.office.ru',
  smtpPort: 465,
  smtpConnectionType: 'SSL/TLS принудительно',
};

it('sets sessions up as the account and the options of this moment say', async () => {
  const { server } = await startImapSession(account);
  expect(server).toMatchObject({
    port: 143,
    username: 'anna@office.ru',
    connectionType: 'ConnectionTypeStartTLS',
    checkCertificateEnabled: true,
    strictZode: false,
  });
  // Both options change only after the IMAP session exists, so the POP and SMTP sessions below
  // show that options are read anew for each session.
  await dataBase.setGlobalOption('strictZodeForMail', true);
  dataBase.run(`INSERT INTO user_params (name, value) VALUES ('checkMailServerCertificate', '0')`);
  const options = { strictZode: true, checkCertificateEnabled: false };
  const pop = await startPopSession({ ...account, login: 'anna' });
  expect(pop.server).toMatchObject({ ...options, username: 'anna' });
  const smtp = await startSmtpSession(account);
  const outgoing = { hostname: 'smtp.office.ru', port: 465, connectionType: 'ConnectionTypeTLS' };
  expect(smtp.server).toMatchObject({ ...options, ...outgoing, username: 'anna@office.ru' });
  await dataBase.setGlobalOption('strictZodeForMail', false);
  // Only the two exact labels turn on encryption, so even 'TLS' gives a clear connection.
  expect(['Не использовать', '', null, 'TLS'].map(connectionTypeFromString)).toEqual(
    Array(4).fill('ConnectionTypeClear'),
  );
});

it('tells refusals in the words of the user', async () => {
  const { server } = await serveScript('imap', { LOGIN: 'NO [AUTHENTICATIONFAILED] wrong' });
  // Each call makes a new session, so the flag command below meets the refused login itself.
  const session = () => startImapSession({ ...account, imapPort: server.port, imapConnectionType: '' });
  expect(await sessionLoginIfNeeded(await session())).toEqual({
    status: 5,
    title: 'Ошибка аутентификации',
    reason: 'Ответ сервера – localhost, wrong',
    isPassing: false,
  });
  await expect(sessionStoreFlagsByUID(await session(), 'INBOX', 1, 'StoreFlagsKindAdd', 1)).rejects.toThrow(
    'session.storeFlagsByUID: Ошибка аутентификации',
  );
  // Code 7 has no description and falls back to its number.
  expect([1, 2, 6, 7].map(mailCodeToDescription)).toEqual([
    'Ошибка соединения',
    'Ошибка авторизации: TLS недоступен',
    'Ошибка авторизации: IMAP выключен',
    'Ошибка 7',
  ]);
});

// A separator is added only after non-empty text, so a leading empty address leaves no comma.
it.each([
  [undefined, ''],
  [['a@x', 'Борис <b@x>'], 'a@x, Борис <b@x>'],
  [['', 'b@x'], 'b@x'],
])('joins %s', (addresses, text) => expect(addressesToString(addresses)).toBe(text));
