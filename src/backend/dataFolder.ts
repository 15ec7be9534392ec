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
  removeWalOwnerNote,
  forgetOpened,
  isDatabaseFileReplaced,
  isOtherFile,
  noteOpened,
  OpenError,
  assignNewFileNumber,
  quarantineForeignWal,
  upgradeIfOlder,
} from './database';
import { emptyTempDir, importXsd, keepTempDirAlive, makeDefaultDirsSync } from './files';
import { openStores } from './openStores';
import { makeSecretKey } from './secrets';
import { dataBase } from './singletons';

/**
 * Whether this process has created the secret key. Stays true if `openDataFolder` is repeated after an error and finds the new
 * key.
 */
let isKeyNew = false;

/**
 * Tells why sealed passwords or keys cannot be decrypted: the key file was missing or damaged at this start, or it is not the one
 * that sealed them. Call this after `openDataFolder`.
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

/**
 * Throws if the database file has disappeared or is empty. Otherwise, SQLite would create a new one, and the user would find no
 * data.
 */
function expectDataBase(): void {
  const found = statSync(PATH_TO_DB_FILE, { throwIfNoEntry: false });
  if (found?.size || !existsSync(PATH_TO_DB_MARK)) return;
  const state = found ? 'пуст' : 'пропал';
  const reason = `Файл базы данных ${state}, верните его из резервной копии и повторите попытку`;
  throw new OpenError(PATH_TO_DB_FILE, new Error(reason));
}

/**
 * Gives the database file a new number every hour. A backup that is restored while the program runs is recognized by its old
 * number.
 */
async function keepNumbering(): Promise<void> {
  while (dataBase.isOpen) {
    const isNumbered = await assignNewFileNumber(dataBase, PATH_TO_DB_FILE).catch((error: unknown) =>
      console.error(error),
    );
    await wait(isNumbered ? ONE_HOUR : ONE_MINUTE, undefined, { ref: false });
  }
}

/**
 * Prepares the data folder for all processes and opens it for this one. Only for the main process, after `claimInstance`. Throws
 * if the database cannot be opened. `onUpgrade` is called before an upgrade that may take minutes.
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
  keepTempDirAlive();
  await writeFile(PATH_TO_DB_MARK, '', { mode: 0o600 }).catch((error: unknown) => console.error(error));
  // Not awaited, because the schemas are needed only when the user opens a power of attorney.
  void importXsd();
}

const LOOKED_AT_EVERY_MS = 5000;

/**
 * Calls `tell` once if a backup of the database is restored while it is open. If the file was replaced, the next start opens the
 * backup. If its content was overwritten (`isMixedUp`), the program soon mixes old and new data, and the backup must be restored
 * again.
 */
export function onDatabaseReplaced(tell: (isMixedUp: boolean) => void): void {
  let opened: number | undefined;
  watchFile(PATH_TO_DB_FILE, { persistent: false, interval: LOOKED_AT_EVERY_MS }, (now) => {
    // The file is missing for a moment while it is being replaced.
    if (now.ino === 0) return;
    const isReplaced = isDatabaseFileReplaced(PATH_TO_DB_FILE);
    // Never closed, because that would release the locks of this process on the database.
    opened ??= openSync(PATH_TO_DB_FILE, 'r');
    if (!isReplaced && !isOtherFile(PATH_TO_DB_FILE, opened)) return;
    unwatchFile(PATH_TO_DB_FILE);
    if (isReplaced) disownLog(PATH_TO_DB_FILE).catch((error: unknown) => console.error(error));
    tell(!isReplaced);
  });
}

/**
 * Closes the database. Call this after the workers have ended: only the last process to close the database deletes its
 * write-ahead log, which may contain deleted letters.
 */
export function closeDataFolder(): void {
  dataBase.close();
  removeWalOwnerNote(PATH_TO_DB_FILE);
  restoreOwnership(OSTREL_DIR);
}
