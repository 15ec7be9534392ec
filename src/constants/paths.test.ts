import { existsSync, mkdirSync, rmdirSync, rmSync, symlinkSync } from 'node:fs';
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

it('takes a temp folder that nobody else holds, and stays with one of its own', () => {
  const [elsewhere, own] = [join(tmpdir(), 'elsewhere'), join(homedir(), 'temp')];
  const tempDir = () => ownTempDir(tmpdir(), 'Linked', own);
  mkdirSync(elsewhere);
  symlinkSync(elsewhere, join(tmpdir(), 'Linked'));
  expect(tempDir()).toMatch(/Linked-\w+$/);
  symlinkSync(elsewhere, tempDir());
  expect(tempDir()).toBe(own);
  mkdirSync(own);
  rmSync(join(tmpdir(), 'Linked'));
  expect(tempDir()).toBe(own);
  rmdirSync(own);
  expect(tempDir()).toBe(join(tmpdir(), 'Linked'));
});
