import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { DataBase } from '../../src/backend/database';
import { Workstation } from './workstation';

it('tells that an older database is brought up to date, answers a second start, and begins anew when killed', async () => {
  const station = new Workstation();
  const folder = join(station.data, 'db');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, 'quorvex_zode.db');
  const old = new DataBase({ file });
  old.run(
    `INSERT INTO MailAccount (email, otherParams) VALUES ('anna@b.ru', '{"mailDefauitFolders":{"Sent":1}}')`,
  );
  // A step that takes long, as with many letters.
  old.run('INSERT INTO Tag (name) SELECT key FROM json_each(?)', JSON.stringify(Array(5000).fill(0)));
  old.run(`CREATE TRIGGER slow BEFORE UPDATE ON MailAccount BEGIN
    SELECT count(*) FROM Tag AS a, Tag AS b, Tag AS c WHERE a.id + b.id > c.id; END`);
  old.setTableVersion(3_050_000);
  old.close();
  try {
    station.process = station.launch();
    const preloader = await station.page('preloader.html');
    await preloader.getByText('Обновляется база данных').waitFor();
    expect(await once(station.launch(), 'exit')).toEqual([0, null]);
    expect(station.output, 'still at it').not.toContain('Backend process started');
    station.process.kill('SIGKILL');
    await station.hasEnded();
    const halfway = new Sqlite(file);
    halfway.exec('DROP TRIGGER slow');
    halfway.close();

    await station.start();
    const now = new DataBase({ file, role: 'worker' });
    expect(now.getMailAccounts()).toMatchObject([
      { email: 'anna@b.ru', otherParams: '{"mailDefaultFolders":{"Sent":1},"changed":false}' },
    ]);
    now.close();
  } finally {
    await station.end();
  }
});
