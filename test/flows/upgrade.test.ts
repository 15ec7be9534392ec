/*
 * Starts the program on a database that still needs a slow upgrade, and disturbs it during that
 * time. `anOldDataBase` must run before the first launch, because the program has to find the file
 * in its data folder. One test kills the upgrade and lets the next start finish it, the other ends
 * the program while two web orders are waiting.
 */
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { DataBase } from '../../src/backend/database';
import { aService } from '../../src/backend/webApi/service.fixture';
import { Workstation } from './workstation';

/** Creates a database of an older version whose upgrade takes long. Returns its path. */
function anOldDataBase(station: Workstation): string {
  const folder = join(station.data, 'db');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, 'quorvex_zode.db');
  const old = new DataBase({ file });
  old.run(
    `INSERT INTO MailAccount (email, otherParams) VALUES ('anna@b.ru', '{"mailDefauitFolders":{"Sent":1}}')`,
  );
  // The trigger makes one step of the upgrade slow, as many letters would.
  old.run('INSERT INTO Tag (name) SELECT key FROM json_each(?)', JSON.stringify(Array(5000).fill(0)));
  old.run(`CREATE TRIGGER slow BEFORE UPDATE ON MailAccount BEGIN
    SELECT count(*) FROM Tag AS a, Tag AS b, Tag AS c WHERE a.id + b.id > c.id; END`);
  old.setTableVersion(3_050_000);
  old.close();
  return file;
}

it('tells that an older database is brought up to date, answers a second start, and begins anew when killed', async () => {
  const station = new Workstation();
  const file = anOldDataBase(station);
  try {
    station.process = station.launch();
    const preloader = await station.page('preloader.html');
    await preloader.getByText('Обновляется база данных').waitFor();
    // The second start must end by itself with code 0 and without a signal, while the first one is
    // still upgrading.
    expect(await once(station.launch(), 'exit')).toEqual([0, null]);
    expect(station.output, 'still at it').not.toContain('Backend process started');
    station.process.kill('SIGKILL');
    await station.hasEnded();
    const halfway = new Sqlite(file);
    // This uses plain SQLite, because opening the file with `DataBase` could already run the
    // upgrade that the next start has to do.
    halfway.exec('DROP TRIGGER slow');
    halfway.close();

    await station.start();
    const now = new DataBase({ file, role: 'worker' });
    // The key `mailDefauitFolders` that was inserted above must now read `mailDefaultFolders`,
    // with its value kept.
    expect(now.getMailAccounts()).toMatchObject([
      { email: 'anna@b.ru', otherParams: '{"mailDefaultFolders":{"Sent":1},"changed":false}' },
    ]);
    now.close();
  } finally {
    await station.end();
  }
});

it('tells web services that nothing comes of their orders when it is ended meanwhile', async () => {
  const station = new Workstation();
  anOldDataBase(station);
  const service = await aService(() => ({}));
  try {
    station.process = station.launch([`quorvex://diagnostics/${service.url}/?id=1`]);
    await (await station.page('preloader.html')).getByText('Обновляется база данных').waitFor();
    await once(station.launch([`quorvex://diagnostics/${service.url}/?id=2`]), 'exit');
    station.process.kill('SIGTERM');
    await station.hasEnded();
    // The service has heard two messages in all, so neither order was even fetched. They are
    // sorted because the answers may come in either order.
    expect(service.heard.map(({ id, params }) => [id, params.status]).toSorted()).toEqual([
      ['1', 'Canceled'],
      ['2', 'Canceled'],
    ]);
  } finally {
    await station.end();
  }
});
