import { rmSync } from 'node:fs';
import { expect, it } from 'vitest';
import { PATH_TO_SECRET_KEY } from '../constants/paths';
import { isKeyLost, openDataFolder } from './dataFolder';
import { makeDefaultDirsSync } from './files';
import { makeSecretKey } from './secrets';
import { certStore } from './singletons';

it('notices that private keys have come without the file that opens them', async () => {
  makeDefaultDirsSync();
  makeSecretKey();
  await openDataFolder();
  certStore.certificateRequest({
    certificateRequests: { '2_5_4_3': 'Анна' },
    CRKeyParametres: { digitalSignature: true, containerName: 'Анна' },
  });
  await openDataFolder();
  expect(isKeyLost).toBe(false);
  rmSync(PATH_TO_SECRET_KEY);
  await openDataFolder();
  expect(isKeyLost).toBe(true);
});
