import { existsSync, openSync, statSync, unwatchFile, watchFile } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { utils } from '../../platform/crypto';
import { giveToOwner } from '../../platform/files/giveToOwner';
import { ONE_HOUR } from '../constants';
import { OSTREL_DIR, PATH_TO_DB_FILE, PATH_TO_DB_MARK } from '../constants/paths';
import { isCspAvailable, PROVIDER_TYPE } from './crypto/provider';
import {
  endNote,
  forgetOpened,
  isExchanged,
  isOverwritten,
  noteOpened,
  OpenError,
  partFromLog,
  renumber,
  setForeignLogAside,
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

/** A copy is told from the present file after three changes. */
const NUMBERED_EVERY_MS = ONE_HOUR / 3;

/** The program may run for weeks, and backups are made every night. */
async function keepNumbering(): Promise<void> {
  for (let isStart = true; dataBase.isOpen; isStart = false) {
    await renumber(dataBase, PATH_TO_DB_FILE, isStart).catch((error: unknown) => console.error(error));
    await wait(NUMBERED_EVERY_MS, undefined, { ref: false });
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
  await setForeignLogAside(PATH_TO_DB_FILE);
  await upgradeIfOlder(onUpgrade);
  openStores('main');
  noteOpened(PATH_TO_DB_FILE);
  void keepNumbering();
  keepTempDir();
  await writeFile(PATH_TO_DB_MARK, '', { mode: 0o600 }).catch((error: unknown) => console.error(error));
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}

const LOOKED_AT_EVERY_MS = 5000;

/**
 * Calls back once when somebody has brought back a backup of the open database. In its place, the next start opens that one, and nothing
 * of what is written until then; written into the open file itself, it is soon mixed up with the old one, and has to come once more. A
 * file that cannot be seen for a moment is no other one.
 */
export function onOtherDataBase(tell: (isMixedUp: boolean) => void): void {
  let opened: number | undefined;
  watchFile(PATH_TO_DB_FILE, { persistent: false, interval: LOOKED_AT_EVERY_MS }, (now) => {
    if (now.ino === 0) return;
    const isOther = isExchanged(PATH_TO_DB_FILE);
    if (!isOther && !isOverwritten(PATH_TO_DB_FILE, (opened ??= openSync(PATH_TO_DB_FILE, 'r')))) return;
    unwatchFile(PATH_TO_DB_FILE);
    if (isOther) partFromLog(dataBase, PATH_TO_DB_FILE).catch((error: unknown) => console.error(error));
    tell(!isOther);
  });
}

/** Whoever is the last to close the database takes its log away, in which deleted texts can still be read. */
export async function closeDataFolder(): Promise<void> {
  try {
    // Perhaps a moment ago.
    if (isExchanged(PATH_TO_DB_FILE)) await partFromLog(dataBase, PATH_TO_DB_FILE);
  } finally {
    dataBase.close();
    endNote(PATH_TO_DB_FILE);
    giveToOwner(OSTREL_DIR);
  }
}
