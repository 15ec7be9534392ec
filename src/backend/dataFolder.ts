import { emptyTempDir, importXsd, makeDefaultDirsSync } from './files';
import { openStores } from './openStores';
import { makeSecretKey } from './secrets';

/**
 * Prepares the data folder for all three processes, and opens it for this one. Only for the main process, once it
 * holds the folder; fails when the database cannot be opened.
 */
export async function openDataFolder(): Promise<void> {
  makeDefaultDirsSync();
  makeSecretKey();
  await emptyTempDir();
  openStores('main');
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}
