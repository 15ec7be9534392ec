import { copyFileSync, cpSync, existsSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DataBase, renumber, setForeignLogAside } from '.';

const COUNT = 'SELECT count(*) AS count FROM Tag';

it('brings a database back from a backup whole, and after a sudden end the last changes with it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'db-'));
  const [file, backup] = [join(folder, 'a.db'), join(folder, 'backup')];
  const add = (dataBase: DataBase, count: number) =>
    dataBase.run(
      'INSERT INTO Tag (name) SELECT hex(randomblob(500)) FROM json_each(?)',
      JSON.stringify(Array(count).fill(0)),
    );
  const store = new DataBase({ file });
  await renumber(store, file);
  add(store, 10);
  store.rows('PRAGMA wal_checkpoint(passive)');
  copyFileSync(file, backup);
  // Some time later the program still runs.
  await renumber(store, file);
  add(store, 500);
  store.rows('PRAGMA wal_checkpoint(passive)');
  add(store, 300);

  /** As a process that is killed now leaves it. */
  const afterKill = async (change: (copy: string) => void) => {
    const killed = mkdtempSync(join(tmpdir(), 'killed-'));
    cpSync(folder, killed, { recursive: true });
    const copy = join(killed, 'a.db');
    change(copy);
    await setForeignLogAside(copy);
    const opened = new DataBase({ file: copy });
    const [state] = opened.rows('PRAGMA integrity_check');
    const found = { ...state, ...opened.row(COUNT) };
    await renumber(opened, copy);
    opened.close();
    await setForeignLogAside(copy);
    expect(existsSync(`${copy}-wal.foreign`)).toBe(false);
    return found;
  };
  expect(await afterKill(() => {})).toEqual({ integrity_check: 'ok', count: 810 });
  expect(await afterKill((copy) => copyFileSync(backup, copy))).toEqual({ integrity_check: 'ok', count: 10 });
  store.close();
});
