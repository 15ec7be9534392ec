import { upgradeIfOlder } from './database';
import { emptyTempDir, importXsd, makeDefaultDirsSync } from './files';
import { openStores } from './openStores';
import { makeSecretKey } from './secrets';

/**
 * Prepares the data folder for all three processes, and opens it for this one. Only for the main process, once it
 * holds the folder; fails when the database cannot be opened. `onUpgrade` is called when that will take long.
 */
export async function openDataFolder(onUpgrade = () => {}): Promise<void> {
  makeDefaultDirsSync();
  makeSecretKey();
  await emptyTempDir();
  await upgradeIfOlder(onUpgrade);
  openStores('main');
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}
