import { existsSync, openSync, statSync, unwatchFile, watchFile } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { utils } from '../../platform/crypto';
import { restoreOwnership } from '../../platform/files/restoreOwnership';
import { ONE_HOUR, ONE_MINUTE } from '../constants';
import { OSTREL_DIR, PATH_TO_DB_FILE, PATH_TO_DB_MARK } from '../constants/paths';
import { completeStoredCertificates } from './crypto/completeCertificates';
import { isCspAvailable, PROVIDER_TYPE } from './crypto/provider';
import {
  disownLog,
  endNote,
  forgetOpened,
  isExchanged,
  isOtherFile,
  noteOpened,
  OpenError,
  renumber,
  quarantineForeignWal,
  upgradeIfOlder,
} from './database';
import { emptyTempDir, importXsd, keepTempDir, makeDefaultDirsSync } from './files';
import { openStores } from './openStores';
import { makeSecretKey } from './secrets';
import { dataBase } from './singletons';

/** Also by an earlier try to open the folder. */
let isKeyNew = false;

/**
 * Whether the data folder came without the key of what is sealed in it: now, or at an earlier start, which has made another
 * key. To be asked once the folder is open.
 */
export function findKeyTrouble(): 'missing' | 'wrong' | undefined {
  if (!dataBase.arePasswordsLost() && !areKeyContainersLost()) return undefined;
  return isKeyNew ? 'missing' : 'wrong';
}

function areKeyContainersLost(): boolean {
  const { Csp } = utils;
  const containers = isCspAvailable ? Csp.enumContainers(PROVIDER_TYPE) : [];
  return containers.length > 0 && !containers.some(({ unique }) => Csp.canOpenContainer(unique));
}

/** An empty database would be made in the place of one that has vanished, and the user would find nothing of his. */
function expectDataBase(): void {
  const found = statSync(PATH_TO_DB_FILE, { throwIfNoEntry: false });
  if (found?.size || !existsSync(PATH_TO_DB_MARK)) return;
  const state = found ? 'пуст' : 'пропал';
  const reason = `Файл базы данных ${state}, верните его из резервной копии и повторите попытку`;
  throw new OpenError(PATH_TO_DB_FILE, new Error(reason));
}

/** A backup is told from the open file by its number, so the number changes while the program runs. */
async function keepNumbering(): Promise<void> {
  while (dataBase.isOpen) {
    const isNumbered = await renumber(dataBase, PATH_TO_DB_FILE).catch((error: unknown) =>
      console.error(error),
    );
    await wait(isNumbered ? ONE_HOUR : ONE_MINUTE, undefined, { ref: false });
  }
}

/**
 * Prepares the data folder for all three processes, and opens it for this one. Only for the main process, once it
 * holds the folder; fails when the database cannot be opened. `onUpgrade` is called when that will take long.
 */
export async function openDataFolder(onUpgrade = () => {}): Promise<void> {
  makeDefaultDirsSync();
  isKeyNew = makeSecretKey() || isKeyNew;
  await emptyTempDir();
  expectDataBase();
  forgetOpened();
  await quarantineForeignWal(PATH_TO_DB_FILE);
  await upgradeIfOlder(onUpgrade);
  openStores('main');
  noteOpened(PATH_TO_DB_FILE);
  void keepNumbering();
  try {
    completeStoredCertificates();
  } catch (error) {
    console.error('Certificates of contacts and profiles are not completed:', error);
  }
  keepTempDir();
  await writeFile(PATH_TO_DB_MARK, '', { mode: 0o600 }).catch((error: unknown) => console.error(error));
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}

const LOOKED_AT_EVERY_MS = 5000;

/**
 * Calls back once when a backup of the database was restored while it is open. If the file was replaced (`isMixedUp` false), the next start
 * opens the backup. If its content was overwritten, the program soon mixes both up, and the backup has to be restored again.
 */
export function onDatabaseReplaced(tell: (isMixedUp: boolean) => void): void {
  let opened: number | undefined;
  watchFile(PATH_TO_DB_FILE, { persistent: false, interval: LOOKED_AT_EVERY_MS }, (now) => {
    // The file cannot be seen for a moment.
    if (now.ino === 0) return;
    const isReplaced = isExchanged(PATH_TO_DB_FILE);
    // Stays open: closing it would release the locks of the database.
    opened ??= openSync(PATH_TO_DB_FILE, 'r');
    if (!isReplaced && !isOtherFile(PATH_TO_DB_FILE, opened)) return;
    unwatchFile(PATH_TO_DB_FILE);
    if (isReplaced) disownLog(PATH_TO_DB_FILE).catch((error: unknown) => console.error(error));
    tell(!isReplaced);
  });
}

/** The last process to close the database removes its log, in which deleted texts can still be read. */
export function closeDataFolder(): void {
  dataBase.close();
  endNote(PATH_TO_DB_FILE);
  restoreOwnership(OSTREL_DIR);
}
