/*
 * Runs the settings methods of `DataBase` against a database file in a new temporary folder for
 * each test, so no rows carry over. Certificates are looked up by name in `CERTIFICATES` and any
 * other text is rejected, so a test chooses the outcome of a check by the text it saves. Some
 * states, such as a reduced set of profiles, are written directly with SQL, and some tests close
 * the database midway to see how a failure is reported.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { PkiItem } from '../../../types/pkiItem';
import { DataBase } from '..';

let dataBase: DataBase;
/**
 * Both certificates are valid, but only `server` lists the usage for servers. So a `status` of
 * false for `person` can come only from that missing usage.
 */
const CERTIFICATES: Record<string, PkiItem> = {
  server: { hash: 'a', status: true, eku: ['1.3.6.1.5.5.7.3.1'] },
  person: { hash: 'b', status: true, eku: [] },
};

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  dataBase = new DataBase({
    file: join(mkdtempSync(join(tmpdir(), 'db-')), 'a.db'),
    describeCertificate: (pem) => {
      const item = CERTIFICATES[pem];
      return item ? Promise.resolve(item) : Promise.reject(new Error('no certificate'));
    },
  });
});
afterEach(() => {
  // Some tests have closed the database themselves, so `close` must allow a second call.
  dataBase.close();
  vi.restoreAllMocks();
});

it('keeps one row for a web service, and of it what a later record does not name', async () => {
  const name = 'https://a.ru';
  const { lastInsertRowid: id } = dataBase.saveTrustedService({
    name,
    certificateX509: 'server',
    archivedCopy: true,
  });
  // The row is found by its name, as this record has no id. It leaves out `certificateX509` and
  // `archivedCopy`, which therefore keep their values.
  dataBase.saveTrustedService({ name, signCertificate: { hash: 'c' }, diagnosticBackgroundMode: true });
  const stored = {
    id,
    name,
    archivedCopy: true,
    diagnosticBackgroundMode: true,
    verifySignBackgroundMode: false,
  };
  expect(await dataBase.getTrustedService()).toMatchObject([{ ...stored, signCertificate: { hash: 'c' } }]);
  // An empty object clears the column, while leaving out `signCertificate` would keep the hash
  // 'c'.
  expect(dataBase.saveTrustedService({ name, signCertificate: {} as PkiItem }).lastInsertRowid).toBe(id);
  expect(await dataBase.getTrustedService()).toMatchObject([{ ...stored, signCertificate: null }]);

  // Renaming a service to the name of another one merges both.
  dataBase.saveTrustedService({ name: 'https://b.ru' });
  // Two rows match now, one by id and one by name. The row with the id keeps its switches, and the
  // one just added is deleted.
  dataBase.saveTrustedService({ id, name: 'https://b.ru' });
  expect(await dataBase.getTrustedService()).toMatchObject([{ ...stored, name: 'https://b.ru' }]);
  expect(dataBase.removeTrustedService(id).changes).toBe(1);
  expect(await dataBase.getTrustedService()).toEqual([]);
});

it('shows every service, whatever its certificate is worth', async () => {
  for (const certificateX509 of ['server', 'person', 'rubbish'])
    dataBase.saveTrustedService({ name: certificateX509, certificate: { x509: certificateX509 } });
  expect((await dataBase.getTrustedService()).map(({ certificate }) => certificate)).toEqual([
    { ...CERTIFICATES.server, x509: 'server' },
    { ...CERTIFICATES.person, x509: 'person', status: false, reason: expect.any(String) as string },
    undefined,
  ]);
  expect(dataBase.certificateByTrustedService('person')).toBe('person');
  expect(dataBase.certificateByTrustedService('nobody')).toBe('');
});

it('believes the last connection to a service about the certificate that it was allowed with', async () => {
  const eku = ['1.3.6.1.5.5.7.3.1'];
  const chainOf = (x509: string, status: boolean) => [{ x509, status, eku, reason: 'x' }, { hash: 'issuer' }];
  const known = async () =>
    (await dataBase.getTrustedService()).map(({ certificate, chain }) => [certificate, chain]);
  const name = 'https://a.ru';
  dataBase.saveTrustedService({ name, certificateX509: 'server', chain: chainOf('server', false) });
  const own = { x509: 'server', status: false, eku };
  // The new check calls the certificate valid, but the status false from the connection stands.
  // The reason 'x' is gone, because the reason is taken from the new check, which gives none here.
  expect(await known()).toEqual([[own, [own, { hash: 'issuer' }]]]);
  dataBase.saveTrustedService({ name, chain: chainOf('server', true) });
  expect(await known()).toMatchObject([[{ status: true }, [{ status: true }, {}]]]);
  // The stored chain still begins with 'server'. As that is no longer the certificate of the
  // service, the issuer is dropped and 'person' is checked afresh.
  dataBase.saveTrustedService({ name, certificateX509: 'person' });
  expect(await known()).toMatchObject([[{ x509: 'person', status: false }, [{ x509: 'person' }]]]);
});

it('tells of a service only its three switches', () => {
  dataBase.saveTrustedService({ name: 'a', archivedCopy: true });
  const isOn = (column: string, origin = 'a') => dataBase.getPropByNameTrastedService(origin, column);
  // `name` holds the truthy text 'a', but it is no switch and so gives false. An unknown service
  // gives false as well.
  expect([
    isOn('archivedCopy'),
    isOn('diagnosticBackgroundMode'),
    isOn('name'),
    isOn('archivedCopy', 'b'),
  ]).toEqual([true, false, false, false]);
});

it('counts a global option as on only when it is "1", and raises a failure', async () => {
  const name = 'strictZodeForMail';
  expect(await dataBase.getGlobalOption(name)).toBe(false);
  await dataBase.setGlobalOption(name, true);
  expect(await dataBase.getGlobalOption(name)).toBe(true);
  dataBase.executeCommand(`UPDATE user_params SET value = 'true' WHERE name = ?`, true, name);
  expect(await dataBase.getGlobalOption(name)).toBe(false);
  dataBase.close();
  await expect(dataBase.setGlobalOption(name, true)).rejects.toThrow('closed');
  await expect(dataBase.getGlobalOption(name)).rejects.toThrow('closed');
});

it('puts imported sign profiles in the first rows, or behind those that the user has made', () => {
  const names = () =>
    dataBase
      .executeQuery<{ id: number; profile: string }>('SELECT * FROM sign_profiles ORDER BY id')
      .map(({ id, profile }) => [id, (JSON.parse(profile) as { profileName: string }).profileName]);
  // No profile counts as the user's own yet, so the ids start at 1, over the default profile. The
  // apostrophe must come back unchanged.
  dataBase.saveImportedProfiles([{ profileName: "a'" }, { profileName: 'b' }]);
  const imported = [
    [1, "a'"],
    [2, 'b'],
  ];
  expect(names()).toEqual(imported);
  dataBase.saveImportedProfiles([{ profileName: 'c' }]);
  expect(names()).toEqual([...imported, [3, 'c']]);
  const signer = `{"profileName":"Профиль #1","selectedCertificateOfSign":{"hash":"ab"}}`;
  dataBase.run('DELETE FROM sign_profiles WHERE id > 1');
  // The one profile left has the default name but also a signing certificate. That makes it the
  // user's own, so it keeps id 1 and 'd' gets 1 + 0 + 1 = 2.
  dataBase.run('UPDATE sign_profiles SET profile = ?', signer);
  dataBase.saveImportedProfiles([{ profileName: 'd' }]);
  expect(names()).toEqual([
    [1, 'Профиль #1'],
    [2, 'd'],
  ]);
});

it('changes the one row of journal settings, or says why not', () => {
  dataBase.changeJournalSettings({ maxsize: 128, level: 'error' });
  expect(dataBase.getJournalSettings()).toEqual([{ maxsize: 128, level: 'error' }]);
  dataBase.addFirstStart();
  expect(dataBase.checkFirstStart()).toBe(false);
  dataBase.close();
  expect(() => dataBase.changeJournalSettings({ maxsize: 64, level: 'info' })).toThrow(
    expect.objectContaining({
      title: 'Не удалось сохранить настройки журнала',
      text: 'changeJournalSettings: Database is already closed',
    }),
  );
});

it('keeps what is enclosed in an unfinished letter until the last part of its next state has come', () => {
  const handOver = (part: number, text: string, isLast = false) =>
    dataBase.noteUnfinishedLetter({ key: '1', enclosed: { part, text, isLast } });
  dataBase.noteUnfinishedLetter({ key: '1', letter: '{}' });
  handOver(0, 'first, ');
  handOver(1, 'second', true);
  // This begins a new state that never gets its last part, so the letter must still be returned
  // with 'first, second'.
  handOver(0, 'cut off');
  dataBase.noteUnfinishedLetter({ key: '1', letter: '{"draft":1}' });
  expect(dataBase.getUnfinishedLetters()).toEqual([
    { key: '1', letter: '{"draft":1}', enclosed: 'first, second' },
  ]);
  dataBase.forgetUnfinishedLetter('1');
  // `getUnfinishedLetters` does not show incomplete parts, so the table itself is read: the
  // finished parts and 'cut off' must all be gone.
  expect(dataBase.rows('SELECT * FROM UnfinishedEnclosed')).toEqual([]);
});
