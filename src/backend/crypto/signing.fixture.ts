import { configureProvider } from '../../../platform/crypto';
import { testWorld, type TestWorld } from '../../../platform/crypto/test/openssl';
import { aProviderFolder, trustWorld } from '../../../platform/crypto/test/providerFolder';
import { openDataFolder } from '../dataFolder';
import { decryptFile } from './decryptFile';
import { encryptFile } from './encryptFile';
import { getSignProps } from './getSignProps';
import { signFile, type SignFileOptions } from './signFile';
import { unsignFile } from './unsignFile';

/** Prepares the data folder for a test, and returns the operations on files. */
export async function openOperations() {
  await openDataFolder();
  trustOnly(testWorld());
  return { signFile, getSignProps, encryptFile, decryptFile, unsignFile };
}

/** Configures a new provider without keys, which trusts only the CA of `world`. */
export function trustOnly(world: TestWorld): void {
  configureProvider(aProviderFolder());
  trustWorld(world);
}

/** Returns an order for an attached signature beside the source file. `order` may override any property. */
export const aSignOrder = (
  order: Pick<SignFileOptions, 'certPkiObject' | 'filePath'> & Partial<SignFileOptions>,
): SignFileOptions => ({
  selectedPath: '',
  signParams: { signType: 'attached', settingsCMS: {} },
  deleteSourceFiles: false,
  willBeEncryptAfterSign: false,
  isResultAnArchive: false,
  ...order,
});
