import { configureProvider } from '../../../platform/crypto';
import { testWorld, type TestWorld } from '../../../platform/crypto/test/openssl';
import { aProviderFolder, trustWorld } from '../../../platform/crypto/test/providerFolder';
import { openDataFolder } from '../dataFolder';
import { decryptFile } from './decryptFile';
import { encryptFile } from './encryptFile';
import { getSignProps } from './getSignProps';
import { signFile, type SignOrder } from './signFile';
import { unsignFile } from './unsignFile';

/** Prepares the data folder of a test, and gives the operations on files. */
export async function openOperations() {
  await openDataFolder();
  trustOnly(testWorld());
  return { signFile, getSignProps, encryptFile, decryptFile, unsignFile };
}

/** A provider of its own, without keys. */
export function trustOnly(world: TestWorld): void {
  configureProvider(aProviderFolder());
  trustWorld(world);
}

/** An attached signature beside its source, unless the order says otherwise. */
export const aSignOrder = (
  order: Pick<SignOrder, 'certPkiObject' | 'filePath'> & Partial<SignOrder>,
): SignOrder => ({
  selectedPath: '',
  signParams: { signType: 'attached', settingsCMS: {} },
  deleteSourceFiles: false,
  willBeEncryptAfterSign: false,
  isResultAnArchive: false,
  ...order,
});
