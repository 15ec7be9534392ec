import { utils } from '../../platform/crypto';
import { isCspAvailable, PROVIDER_TYPE } from './crypto/provider';
import { upgradeIfOlder } from './database';
import { emptyTempDir, importXsd, makeDefaultDirsSync } from './files';
import { openStores } from './openStores';
import { makeSecretKey } from './secrets';
import { dataBase } from './singletons';

/** Whether the data folder came without the key of what is sealed in it. */
export let isKeyLost = false;
/** Also by an earlier try to open the folder. */
let isKeyNew = false;

const hasKeyContainers = (): boolean => isCspAvailable && utils.Csp.enumContainers(PROVIDER_TYPE).length > 0;

/**
 * Prepares the data folder for all three processes, and opens it for this one. Only for the main process, once it
 * holds the folder; fails when the database cannot be opened. `onUpgrade` is called when that will take long.
 */
export async function openDataFolder(onUpgrade = () => {}): Promise<void> {
  makeDefaultDirsSync();
  isKeyNew = makeSecretKey() || isKeyNew;
  await emptyTempDir();
  await upgradeIfOlder(onUpgrade);
  openStores('main');
  isKeyLost = isKeyNew && (dataBase.hasSealedValues() || hasKeyContainers());
  // Needed only when the user opens a power of attorney: the start does not wait for it.
  void importXsd();
}
