import { existsSync, mkdirSync, rmdirSync, symlinkSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { ownTempDir } from './ownTempDir';
import { APP_DIR, DATA_PATHS, PATH_TO_DB_FILE, PATH_TO_LOG_FILE, TEMP_DIR } from './paths';

it('keeps everything in the data folder of the home folder, and nothing is made by looking', () => {
  const data = join(homedir(), '.Ostrel', 'Quorvex ZODE 3');
  expect(PATH_TO_LOG_FILE).toBe(join(data, 'logs', 'quorvex_zode.log'));
  expect(PATH_TO_DB_FILE).toBe(join(data, 'db', 'quorvex_zode.db'));
  expect(TEMP_DIR).toBe(join(tmpdir(), 'Quorvex'));
  expect(existsSync(join(APP_DIR, 'package.json'))).toBe(true);
  expect(Object.values(DATA_PATHS).filter((path) => path !== homedir() && existsSync(path))).toEqual([]);
});

it('takes a temp folder of its own name when the plain one is a link', () => {
  const elsewhere = join(tmpdir(), 'elsewhere');
  mkdirSync(elsewhere);
  symlinkSync(elsewhere, join(tmpdir(), 'Linked'));
  expect(ownTempDir(tmpdir(), 'Linked')).toMatch(/Linked-\w+$/);
  rmdirSync(elsewhere);
});
