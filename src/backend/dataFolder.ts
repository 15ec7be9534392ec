import { DataBase } from './database';
import { emptyTempDir, importXsd, makeDefaultDirsSync } from './files';
import { makeSecretKey } from './secrets';

/**
 * Prepares the data folder for all three processes: folders, key file, database. Only for the main process,
 * once it holds the folder; fails when the database cannot be opened.
 */
export async function openDataFolder(): Promise<void> {
  makeDefaultDirsSync();
  makeSecretKey();
  new DataBase({ role: 'main' }).close();
  await emptyTempDir();
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}
