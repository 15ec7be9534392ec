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

/** Creates the missing folders, accessible to their owner only. Throws the system error if one cannot be created. */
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
  // Earlier versions may have created these folders readable for other users, although they contain letters.
  for (const folder of [PATH_TO_APP_DATA_DIR, PATH_TO_DB_DIR]) restrictToOwner(folder, OWNER_ONLY);
  makePrivateTempDir();
}

/**
 * Creates the Archive. If it is a link to another drive, does not access it, because the drive may be disconnected or not
 * respond.
 */
function makeArchive(): void {
  if (lstatSync(DEFAULT_DOCUMENTS_DIR, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  makeFolder(DEFAULT_DOCUMENTS_DIR);
  makeWritable(DEFAULT_DOCUMENTS_DIR);
}

/** Creates a folder. Accepts an existing one, or a link to one. */
function makeFolder(path: string): void {
  try {
    mkdirSync(path, { mode: OWNER_ONLY });
  } catch (cause) {
    const isThere = statSync(path, { throwIfNoEntry: false })?.isDirectory();
    if (!isThere) throw cause;
  }
}

/** The temp folder contains decrypted files, and its parent folder is shared by all users of the computer. */
function makePrivateTempDir(): void {
  makeFolder(TEMP_DIR);
  if (!isFreeOrOwn(TEMP_DIR)) throw new Error(`Папка ${TEMP_DIR} принадлежит другому пользователю`);
  chmodSync(TEMP_DIR, OWNER_ONLY);
}
