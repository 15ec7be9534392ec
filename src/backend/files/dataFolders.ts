import { chmodSync, lstatSync, mkdirSync, statSync } from 'node:fs';
import { restrictToOwner } from '../../../platform/files/restrictToOwner';
import { makeWritable } from '../../../platform/files/makeWritable';
import { isFreeOrOwn } from '../../constants/ownTempDir';
import {
  DEFAULT_ATTACHMENTS_DIR,
  DEFAULT_DOCUMENTS_DIR,
  DEFAULT_MESSAGES_DIR,
  DEFAULT_REQUESTS_DIR,
  DEFAULT_TEMPLATES_SERT_DIR,
  OSTREL_DIR,
  PATH_TO_APP_DATA_DIR,
  PATH_TO_DB_DIR,
  PATH_TO_LOG_DIR,
  TEMP_DIR,
  UNDELIVERED_DIR,
  XSD_DIR,
} from '../../constants/paths';

const OWNER_ONLY = 0o700;

/** Makes the folders that are missing, for the owner only; throws the system's error when one cannot be made. */
export function makeDefaultDirsSync(): void {
  makeFolder(OSTREL_DIR);
  for (const folder of [
    PATH_TO_APP_DATA_DIR,
    PATH_TO_LOG_DIR,
    PATH_TO_DB_DIR,
    DEFAULT_ATTACHMENTS_DIR,
    DEFAULT_MESSAGES_DIR,
    UNDELIVERED_DIR,
    DEFAULT_REQUESTS_DIR,
    DEFAULT_TEMPLATES_SERT_DIR,
    XSD_DIR,
  ]) {
    makeFolder(folder);
    makeWritable(folder);
  }
  makeArchive();
  // An earlier version may have left them open, though letters lie there as others may read them.
  for (const folder of [PATH_TO_APP_DATA_DIR, PATH_TO_DB_DIR]) restrictToOwner(folder, OWNER_ONLY);
  makePrivateTempDir();
}

/**
 * The user may keep it on another drive, with a link here. That may be away or silent, and whoever opens it or saves there is told:
 * nothing else waits for it.
 */
function makeArchive(): void {
  if (lstatSync(DEFAULT_DOCUMENTS_DIR, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  makeFolder(DEFAULT_DOCUMENTS_DIR);
  makeWritable(DEFAULT_DOCUMENTS_DIR);
}

/** Three processes may start at once: a folder that another has just made is as good. */
function makeFolder(path: string): void {
  try {
    mkdirSync(path, { mode: OWNER_ONLY });
  } catch (cause) {
    const isThere = statSync(path, { throwIfNoEntry: false })?.isDirectory();
    if (!isThere) throw cause;
  }
}

/** Decrypted files lie here for a while, and the place is shared by all users of the machine. */
function makePrivateTempDir(): void {
  makeFolder(TEMP_DIR);
  if (!isFreeOrOwn(TEMP_DIR)) throw new Error(`Папка ${TEMP_DIR} принадлежит другому пользователю`);
  chmodSync(TEMP_DIR, OWNER_ONLY);
}
