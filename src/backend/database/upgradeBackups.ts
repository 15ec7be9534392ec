import { readdirSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

interface Copy {
  readonly path: string;
  readonly madeAt: number;
}

/** Path of the copy that is made before the file is upgraded from this version. */
export const upgradeBackupPath = (file: string, version: number | string): string =>
  join(dirname(file), `${basename(file, '.db')}.version-${version}.db`);

/** Returns the copies of the file that were made before upgrades, newest first. */
export function listUpgradeBackups(file: string): Copy[] {
  const pattern = new RegExp(`^${basename(upgradeBackupPath(file, '\\d+')).replaceAll('.', '\\.')}$`);
  return readdirSync(dirname(file))
    .filter((name) => pattern.test(name))
    .map((name) => join(dirname(file), name))
    .map((path) => ({ path, madeAt: statSync(path).mtimeMs }))
    .sort((one, other) => other.madeAt - one.madeAt);
}
