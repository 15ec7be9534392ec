/*
 * Exercises the copying of LDAP directories into the local database against a real slapd, which is
 * started once and shared by the tests. Profiles are inserted as database rows,
 * `synchronizeWithLdap` downloads through `Directory`, and the tables are then queried to see what
 * was kept. The profile and contact tables are emptied before each test, but changes made on the
 * server, such as a new title or password, stay for the tests that follow. The last tests need no
 * directory: they check the buffering of messages, the server's URL and the folder path of a
 * distinguished name.
 */
import { readFileSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import { createServer } from 'node:tls';
import { Attribute, Change, Client, MessageParser } from 'ldapts';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { propertiesOf, textOf } from '../../../../platform/vcard/VCard';
import { writeVCard } from '../../../../platform/vcard/writeVCard';
import { pki } from '../../../../platform/crypto';
import { der, derInteger, derOctets, derSequence } from '../../../../platform/crypto/asn1/der';
import { openssl, TestAuthority, testWorld } from '../../../../platform/crypto/test/openssl';
import { closeServers, serveBytes } from '../../../../platform/http/test/servers';
import { LDAP_POSSIBLE_ATTRIBUTES } from '../../../constants/addressBooks';
import type { LdapProfile } from '../../../types/contacts';
import { openDataFolder } from '../../dataFolder';
import { logger } from '../../journal';
import { certStore, dataBase } from '../../singletons';
import { cardOfContact } from '../exportContacts';
import { Directory, directoryUrl } from './Directory';
import { calculateNearestUpdate, synchronizeAllLdapProfiles } from './LdapProfilesAutoSynchronizer';
import { bufferLdapMessages } from './bufferLdapMessages';
import { pathFromDn } from './paths';
import { ADMIN, BASE, ldif, PASSWORD, person, startSlapd } from './slapd.fixture';
import { synchronizeWithLdap } from './synchronizeWithLdap';

/**
 * The slash in the name matters: folder paths use a slash as their separator, so this one has to
 * be escaped when the path is built.
 */
const UNIT = `ou=Отдел А/Б,${BASE}`;
/**
 * Too short to be a real certificate. The contact still keeps these bytes, but the exported card
 * must leave them out.
 */
const CERTIFICATE = new Uint8Array([0x30, 0x82, 0xff]);
const { certificate: OWN, certificateFile, keyFile } = testWorld().ivan;
/** A signed message with the certificate in it, as mail programs publish it. */
const MESSAGE = openssl(
  ['cms', '-sign', '-nodetach', '-outform', 'DER', '-signer', certificateFile, '-inkey', keyFile],
  { input: Buffer.of(0) },
);
const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64');
/**
 * More than two pages of 100 entries, and more than the 150 entries that the server grants a
 * normal user, so both paging and the server's limit come into play.
 */
const MANY = 250;
let server: Awaited<ReturnType<typeof startSlapd>>;

beforeAll(async () => {
  await openDataFolder();
  // Keeps expected failures out of the test output; `Directory.close`, for one, writes a failed
  // unbind there.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  server = await startSlapd(
    [
      ldif(UNIT, { objectClass: 'organizationalUnit', ou: 'Отдел А/Б' }),
      person('Иванова, Анна', UNIT, {
        mail: ['anna@x.ru', 'a@x.ru'],
        'userCertificate;binary': CERTIFICATE,
        userSMIMECertificate: MESSAGE,
        title: 'Инженер',
      }),
      ldif(`cn=Филиал,${BASE}`, {
        objectClass: ['referral', 'extensibleObject'],
        ref: 'ldap://127.0.0.1:1/dc=branch',
      }),
      ...Array.from({ length: MANY }, (_, i) => person(`Сотрудник ${i}`, BASE)),
    ],
    // Limits for normal users: 150 entries for each request and in total. They do not apply to the administrator.
    'limits users size.soft=150 size.hard=150 size.prtotal=150\naccess to * by * read',
  );
});
afterAll(async () => {
  closeServers();
  await server.stop();
});
beforeEach(() =>
  dataBase.run(
    ['ldap_connection_params', 'tblLdapUser', 'tblLdapFolders'].map((table) => `DELETE FROM ${table}`),
  ),
);

/**
 * Stores a profile and returns it as the database reads it back. The keys of `change` become
 * column names in the INSERT, so they must be columns of the table.
 */
function aProfile(change: Partial<LdapProfile> = {}): LdapProfile {
  const profile = {
    name: 'Завод',
    serverUrl: '127.0.0.1',
    port: server.port,
    username: ADMIN,
    password: PASSWORD,
    ...change,
  };
  const names = Object.keys(profile);
  dataBase.run(
    `INSERT INTO ldap_connection_params (${names.join()}) VALUES (${names.map((name) => `@${name}`).join()})`,
    profile,
  );
  // Taking the last row relies on profiles being listed in the order of insertion.
  return dataBase.getAllLdapProfiles().at(-1)!;
}
const count = (table = 'tblLdapUser') => dataBase.row<{ n: number }>(`SELECT count(*) AS n FROM ${table}`)!.n;
/**
 * Reads the row afresh, so that the run sees the search base and the other values that earlier
 * runs or direct UPDATEs have stored. Tests that need a download with outdated settings pass their
 * old profile object instead.
 */
const again = ({ id }: LdapProfile) =>
  synchronizeWithLdap(dataBase.getAllLdapProfiles().find((profile) => profile.id === id)!);

it('copies the people of a directory, and later those who have changed', async () => {
  const profile = aProfile();
  const asked = { ...profile, possibleAttributes: LDAP_POSSIBLE_ATTRIBUTES };
  // Anna and the 250 numbered people, who arrive as pages of 100, 100 and 51. The referral entry
  // is not counted.
  expect(await synchronizeWithLdap(asked)).toBe(MANY + 1);
  // The profile had no search base, so the root that the server reported has been stored in it.
  expect(dataBase.getAllLdapProfiles()).toMatchObject([{ searchBase: BASE }]);
  const anna = dataBase.row<{ id: number }>('SELECT id FROM tblLdapUser WHERE name LIKE ?', 'Иванова%')!;
  expect(dataBase.getLdapContact(anna.id)).toMatchObject({
    name: 'Иванова, Анна',
    title: 'Инженер',
    emailArr: [{ value: 'anna@x.ru' }, { value: 'a@x.ru' }],
    certificates: [{ x509: base64(CERTIFICATE) }, { x509: base64(MESSAGE) }],
  });
  const card = await cardOfContact(anna.id);
  expect(writeVCard(card)).toContain('EMAIL:a@x.ru\r\n');
  // Only one key is expected: the certificate taken out of the signed message. The three bytes of
  // `CERTIFICATE` yield none.
  expect(propertiesOf(card, 'KEY').map(textOf)).toEqual([`data:application/pkix-cert;base64,${base64(OWN)}`]);
  expect(dataBase.rows('SELECT name, parent FROM tblLdapFolders').at(-1)).toEqual({
    name: 'ou=Отдел А\\2FБ',
    parent: 'dc=ru/dc=office',
  });

  // Searches for changes include the second of the last known change, so wait until it is over.
  await new Promise((resolve) => setTimeout(resolve, 1100));
  const client = new Client({ url: `ldap://127.0.0.1:${server.port}` });
  await client.bind(ADMIN, PASSWORD);
  const modification = new Attribute({ type: 'title', values: ['Директор'] });
  await client.modify(`cn=Иванова\\, Анна,${UNIT}`, new Change({ operation: 'replace', modification }));
  await client.unbind();
  await again(profile);
  // The first run moves the stored time on to Anna's change. The second finds that change once
  // more, because its second is included, but none of the people created earlier.
  expect(await again(profile)).toBe(1);
  expect(dataBase.getLdapContact(anna.id)).toMatchObject({ title: 'Директор' });
  expect(count()).toBe(MANY + 1);

  // Earlier versions stored a time for this directory but no people.
  dataBase.run('DELETE FROM tblLdapUser');
  await again(profile);
  expect(count()).toBe(MANY + 1);
  // For other directories they stored only some people. People who have left the directory stay stored.
  dataBase.run(`DELETE FROM tblLdapUser WHERE name = 'Сотрудник 1'`);
  // Gives the row a name that the directory does not have, as if this person had left.
  dataBase.run(`UPDATE tblLdapUser SET dn = 'cn=Бывший' WHERE name = 'Сотрудник 2'`);
  // With so early a time everyone counts as changed. Rows without a time are left alone, since the
  // comparison is not true for NULL or an empty string.
  dataBase.run(`UPDATE tblLdapFolders SET lastUpdate = '19700101000000.0Z' WHERE lastUpdate > ''`);
  await again(profile);
  // Of 251 rows one was deleted and one renamed. The run adds both people again under their real
  // names, and the renamed row stays: 250 + 2 = 252.
  expect(count()).toBe(MANY + 2);
});

// The user's limit of 120 takes the first page of 100 and 20 entries of the second. The server
// stops at 150 in total, in the middle of the second page, which is then lost, so 100 remain.
it.each<[string, Partial<LdapProfile>, number]>([
  ['the user', { resultsCount: '120' }, 120],
  ['the server', { username: `cn=Сотрудник 1,${BASE}` }, 100],
])('knows a list that was cut by %s, and asks for all of it again', async (_, change, expected) => {
  const told = vi.fn();
  // Upper case, because the base a user types may differ in case from the names that the server
  // returns.
  const profile = aProfile({ ...change, searchBase: BASE.toUpperCase() });
  // Only the second case logs in as an ordinary person, who needs a known password for that. The
  // administrator is exempt from the limits.
  if (!change.resultsCount) await givePassword(profile.username!);
  expect(await synchronizeWithLdap(profile, told)).toBe(expected);
  expect(told.mock.lastCall).toMatchObject([{ title: 'Из каталога Завод получены не все контакты' }]);
  expect(await again(profile)).toBe(expected);
  expect(count()).toBe(expected);
});

it('keeps of a directory only whom its book wants since that was changed, once all of them have come', async () => {
  const profile = aProfile();
  await again(profile);
  // Imitates a user who edits the profile. Clearing `lastUpdate` makes the next run download
  // everything instead of only the changes.
  const change = (searchFilter: string, resultsCount = '') => {
    dataBase.run(
      'UPDATE ldap_connection_params SET searchFilter = ?, resultsCount = ?',
      searchFilter,
      resultsCount,
    );
    dataBase.run('UPDATE tblLdapFolders SET lastUpdate = NULL');
  };
  // The filter matches 111 people (1, 10 to 19 and 100 to 199), but only 5 may come. Such a cut
  // list does not show who is no longer wanted, so nobody may be removed.
  change('cn=Сотрудник 1*', '5');
  await again(profile);
  expect(count()).toBe(MANY + 1);
  change('cn=Иванова*');
  // A download with the earlier settings ends after the change.
  await synchronizeWithLdap({ ...profile, searchFilter: 'cn=Сотрудник 7', searchBase: BASE });
  // The outdated download got its complete list of one person, but for a filter that the profile
  // no longer has, so it must not remove the others.
  expect(count()).toBe(MANY + 1);
  dataBase.run('UPDATE tblLdapFolders SET lastUpdate = NULL');
  await again(profile);
  // Again the old settings, now without a filter: the people it finds must not come back into the
  // table.
  await synchronizeWithLdap({ ...profile, searchBase: BASE });
  expect(dataBase.rows('SELECT name FROM tblLdapUser')).toEqual([{ name: 'Иванова, Анна' }]);
  expect(count('tblLdapEmail')).toBe(2);
  // This person hangs directly under the base, so the folder that held only Anna has to disappear
  // with her.
  change('cn=Сотрудник 7');
  await again(profile);
  expect(dataBase.rows('SELECT path FROM tblLdapFolders')).toEqual([
    { path: 'dc=ru' },
    { path: 'dc=ru/dc=office' },
  ]);
});

it('takes neither a search base nor a failure from a directory that its book has left', async () => {
  const profile = aProfile();
  // Changes the server while the run is waiting for the root, which is the moment when an answer
  // can become outdated. Only this one call is replaced; the next run asks the real server, which
  // `localhost` reaches too.
  vi.spyOn(Directory.prototype, 'findRoot').mockImplementationOnce(() => {
    dataBase.run('UPDATE ldap_connection_params SET serverUrl = ?', 'localhost');
    return Promise.resolve('dc=earlier');
  });
  expect(await synchronizeWithLdap(profile)).toBe(0);
  await again(profile);
  expect(dataBase.getAllLdapProfiles()).toMatchObject([{ searchBase: BASE }]);
  expect(count()).toBe(MANY + 1);
});

/**
 * Logs in as the administrator, because the access rule of the server lets others only read.
 */
async function givePassword(dn: string): Promise<void> {
  const client = new Client({ url: `ldap://127.0.0.1:${server.port}` });
  await client.bind(ADMIN, PASSWORD);
  const modification = new Attribute({ type: 'userPassword', values: [PASSWORD] });
  await client.modify(dn, new Change({ operation: 'replace', modification }));
  await client.unbind();
}

// The empty password and the empty address fail before any connection is made. The refused login,
// the malformed name, the unknown base and the referral are result codes of the server that
// `Directory` puts into words.
it.each<[Partial<LdapProfile>, string]>([
  [{ password: 'нет' }, 'не принимает имя пользователя или пароль'],
  [{ password: '' }, 'Не указан пароль'],
  [{ username: 'Администратор' }, 'записаны не так'],
  [{ searchBase: 'dc=nowhere' }, 'нет указанной базы поиска'],
  [{ searchBase: `cn=Филиал,${BASE}` }, 'отсылает к другому серверу'],
  [{ searchFilter: '(cn=*' }, 'Фильтр поиска записан с ошибкой'],
  [{ port: '1' }, 'не принимает соединения'],
  [{ serverUrl: '' }, 'Не указан адрес'],
])('says what is wrong with %j', async (change, reason) => {
  await expect(synchronizeWithLdap(aProfile(change))).rejects.toThrow(reason);
});

it('asks a protected server when the user trusts the authority of its certificate', async () => {
  const root = new TestAuthority({ subject: '/CN=Удостоверяющий центр завода', key: 'ec' });
  const host = root.issue({
    subject: '/CN=localhost',
    key: 'ec',
    extensions: ['subjectAltName = DNS:localhost'],
  });
  const [cert, key] = [host.certificateFile, host.keyFile].map((path) => readFileSync(path));
  // Ends TLS here and passes the plain bytes on to slapd, which therefore needs no certificate of
  // its own.
  const tls = createServer({ cert, key }, (socket) => {
    const onward = connect(Number(server.port), '127.0.0.1');
    // A client that distrusts the certificate breaks off the connection. Without a listener, an
    // error of the socket would end the test process.
    socket.on('error', () => onward.destroy());
    socket.pipe(onward).pipe(socket);
  });
  await new Promise<void>((resolve) => tls.listen(0, '127.0.0.1', resolve));
  const { port } = tls.address() as AddressInfo;
  const profile = aProfile({
    serverUrl: 'ldaps://localhost',
    port: String(port),
    searchFilter: 'cn=Сотрудник 7',
  });
  await expect(synchronizeWithLdap(profile)).rejects.toThrow('издатель сертификата сервера неизвестен');
  // The same profile succeeds right afterwards, because `Directory.open` asks for the trusted
  // roots at each connection.
  certStore.add(pki.Certificate.import(Buffer.from(root.certificate)), 'ROOT');
  expect(await synchronizeWithLdap(profile)).toBe(1);
  tls.close();
});

it('updates the directories that are due; a silent one holds up no other', async () => {
  // Accepts connections but never answers, so only the client's own time limit ends the wait: 1 s
  // from `waitingTime` plus the 2 s that `Directory` adds.
  const silent = new URL(await serveBytes(() => {})).port;
  const now = Math.floor(Date.now() / 1000);
  expect(calculateNearestUpdate()).toBe(180_000);
  aProfile({ catalogAutoUpdate: '0', lastUpdate: '1' });
  expect(calculateNearestUpdate()).toBe(180_000);
  const fresh = aProfile({ catalogAutoUpdate: '30', lastUpdate: String(now) });
  // A period of 30 minutes is 1,800,000 ms; the bound leaves 10 s for a slow test run.
  expect(calculateNearestUpdate()).toBeGreaterThan(1_790_000);
  // `lastUpdate` is in the future, as if the clock was ahead.
  const broken = aProfile({
    ...{ catalogAutoUpdate: '30', lastUpdate: String(now + 9999) },
    ...{ port: silent, waitingTime: '1' },
  });
  const due = aProfile({
    catalogAutoUpdate: '30',
    lastUpdate: String(now - 1801),
    searchFilter: 'cn=Сотрудник 7',
  });
  // The seconds left are about 1800, 0 and -1. The smallest would give -1000 ms, which is raised
  // to the shortest pause of 500 ms.
  expect(calculateNearestUpdate()).toBe(500);
  const journal = vi.spyOn(logger, 'error');
  const { result, logInfo } = await synchronizeAllLdapProfiles(false);
  expect(journal.mock.calls).toMatchObject([
    [{ title: 'Не удалось обновить каталог Завод', text: expect.stringContaining('не отвечает') as string }],
  ]);
  expect(result).toEqual({ status: true, accountSyncFails: [broken.id], accountSyncSuccess: [due.id] });
  expect(logInfo.text).toBe('Синхронизация была проведена для: \t Завод: recieved - 1');
  // In the order of insertion: the first two were not due and have no result yet, the silent one
  // failed, and the last succeeded.
  expect(dataBase.getAllLdapProfiles().map(({ syncFailed }) => syncFailed)).toEqual([null, null, 1, 0]);
  dataBase.run('DELETE FROM ldap_connection_params WHERE id = ?', broken.id);
  // The program was closed during this download.
  const unfinished = aProfile({ catalogAutoUpdate: '0' });
  // A profile that is not automatic takes part in a forced run only if it bears this mark. The
  // first profile, also not automatic, has none and is skipped.
  dataBase.markLdapSyncUnfinished(unfinished.id);
  expect((await synchronizeAllLdapProfiles(true)).result.accountSyncSuccess).toEqual([
    fresh.id,
    due.id,
    unfinished.id,
  ]);
  // The profile is deleted during its download.
  const download = synchronizeWithLdap(fresh);
  dataBase.run('DELETE FROM ldap_connection_params WHERE id = ?', fresh.id);
  expect(await download).toBe(0);
});

// The period is 1440 minutes, or 86,400 s. After an ordinary failure the wait is cut to 180 s,
// while a rejected login waits the whole period so as not to lock the account.
it.each<[string, Partial<LdapProfile>, number]>([
  ['is away', { port: '1' }, 180],
  ['refuses the login', { password: 'нет' }, 86_400],
])('tries a directory that %s again after a while', async (_, change, seconds) => {
  dataBase.run('DELETE FROM ldap_connection_params');
  aProfile({ ...change, catalogAutoUpdate: '1440', lastUpdate: '1' });
  await synchronizeAllLdapProfiles(false);
  // The wait counts from the failed attempt, so the 20 s allow for the time that has passed since.
  expect(calculateNearestUpdate() / 1000).toBeGreaterThan(seconds - 20);
  expect(calculateNearestUpdate() / 1000).toBeLessThanOrEqual(seconds);
});

it('reads at once a long answer that comes in thousands of pieces', () => {
  const messageParser = new MessageParser();
  bufferLdapMessages({ messageParser } as unknown as Client);
  const lengths: number[] = [];
  messageParser.on('message', ({ errorMessage }) => lengths.push(errorMessage.length));
  const [none, success] = [derOctets(new Uint8Array()), der(0x0a, Buffer.of(0))];
  // The error message has a different length in each answer, so the recorded lengths show which
  // answers were read and in what order.
  const answers = [0, 100_000, 5].map((length) => {
    const text = derOctets(new Uint8Array(length).fill(65));
    return derSequence(derInteger(2), der(0x65, Buffer.concat([success, none, text])));
  });
  const bytes = Buffer.concat(answers);
  // Set only after the answers have been built, so that it counts just the joins made while
  // reading.
  const joining = vi.spyOn(Buffer, 'concat');
  // Pieces of 3 bytes do not line up with the answers: the first is 14 bytes long, so its fifth
  // piece already carries the first byte of the second answer.
  for (let at = 0; at < bytes.length; at += 3) messageParser.read(bytes.subarray(at, at + 3), new Map());
  expect(lengths).toEqual([0, 100_000, 5]);
  // More than 33,000 pieces are read, so joining them at each arrival would far exceed this bound.
  expect(joining.mock.calls.length).toBeLessThan(20);
  joining.mockRestore();
});

it.each([
  ['dc.ru', '', 'ldap://dc.ru:389'],
  [' dc.ru ', '1389', 'ldap://dc.ru:1389'],
  ['dc.ru', '636', 'ldaps://dc.ru:636'],
  ['ldap://dc.ru/', '3268', 'ldap://dc.ru:3268'],
  ['LDAPS://dc.ru', '', 'ldaps://dc.ru:636'],
  ['ldaps://dc.ru', '389', 'ldaps://dc.ru:636'],
  ['ldap://dc.ru', '636', 'ldaps://dc.ru:636'],
  ['ldap://dc.ru:1389', '389', 'ldap://dc.ru:1389'],
])('finds the server of %j with the port %j', (serverUrl, port, url) => {
  expect(directoryUrl({ serverUrl, port })).toBe(url);
});

// The path leaves out the entry itself and runs from the root down, so a name with a single part
// gives an empty path. Escapes are decoded, hexadecimal pairs as UTF-8, but a slash stays written
// as `\2F`. A part joined with a plus sign remains one folder.
it.each([
  ['cn=A,ou=B,dc=C', 'dc=C/ou=B'],
  ['DC=ru', ''],
  ['cn=A, ou = B\\, и Ко ,dc=C', 'dc=C/ou=B, и Ко'],
  ['cn=A\\2CB,ou=\\D0\\90/\\d0\\91,dc=C', 'dc=C/ou=А\\2FБ'],
  ['cn=A+uid=1,ou=B+l=C,dc=D', 'dc=D/ou=B+l=C'],
])('knows where %s hangs', (dn, path) => {
  expect(pathFromDn(dn, true)).toBe(path);
});
