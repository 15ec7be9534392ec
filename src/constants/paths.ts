import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { BETA, IS_PORTABLE } from './build';
import { dataPaths } from './dataPaths';
import { ownTempDir } from './ownTempDir';

/** Folder of the installed program: the closest folder above this module that contains package.json. */
export const APP_DIR = (() => {
  let folder = import.meta.dirname;
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
})();

/** XML schemas of powers of attorney that are shipped with the program. */
export const SHIPPED_XSD_DIR = join(APP_DIR, 'resources', 'xsd');

/** All paths in one object, for pages: they cannot calculate paths without Node.js. */
export const DATA_PATHS = dataPaths({
  home: IS_PORTABLE ? APP_DIR : homedir(),
  temp: (own) => ownTempDir(IS_PORTABLE ? APP_DIR : tmpdir(), BETA ? 'QuorvexBeta' : 'Quorvex', own),
  join,
  beta: BETA,
});

export const {
  HOME_DIR,
  TEMP_DIR,
  OSTREL_DIR,
  PATH_TO_APP_DATA_DIR,
  XSD_DIR,
  DEFAULT_DOCUMENTS_DIR,
  PATH_TO_LOG_DIR,
  PATH_TO_LOG_FILE,
  PATH_TO_DB_DIR,
  PATH_TO_DB_FILE,
  PATH_TO_DB_MARK,
  DEFAULT_ATTACHMENTS_DIR,
  DEFAULT_MESSAGES_DIR,
  UNDELIVERED_DIR,
  DEFAULT_REQUESTS_DIR,
  DEFAULT_TEMPLATES_SERT_DIR,
  PROVIDER_DIR,
  PATH_TO_SECRET_KEY,
  OSTREL_CRYPTO_LOG_MAIN,
  OSTREL_CRYPTO_LOG_BACK,
} = DATA_PATHS;
