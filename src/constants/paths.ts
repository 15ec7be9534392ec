import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { BETA, IS_PORTABLE } from './build';
import { dataPaths } from './dataPaths';
import { ownTempDir } from './ownTempDir';

/** The installed program: the folder above this module that holds package.json. */
export const APP_DIR = (() => {
  let folder = import.meta.dirname;
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
})();

/** Schemas of powers of attorney, as shipped. */
export const SHIPPED_XSD_DIR = join(APP_DIR, 'resources', 'xsd');

/** The whole record, for pages: they cannot compute it themselves. */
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
