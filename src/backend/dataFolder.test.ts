import { rmSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { PATH_TO_SECRET_KEY } from '../constants/paths';

let end = () => {};

/** As a process of its own, after the end of the last one: each reads the key file once. */
async function start() {
  end();
  vi.resetModules();
  const folder = await import('./dataFolder');
  await folder.openDataFolder();
  end = folder.closeDataFolder;
  const { certStore, dataBase } = await import('./singletons');
  return { trouble: folder.findKeyTrouble(), certStore, dataBase };
}

const requestOf = (containerName: string) => ({
  certificateRequests: { '2_5_4_3': containerName },
  CRKeyParametres: { digitalSignature: true, containerName },
});

it('notices as long as it lasts that private keys or passwords have come without the file that opens them', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { certStore, dataBase } = await start();
  certStore.certificateRequest(requestOf('Анна'));
  dataBase.run(`INSERT INTO LDAP_connection_params (password) VALUES ('secret')`);
  expect((await start()).trouble).toBeUndefined();
  rmSync(PATH_TO_SECRET_KEY);
  expect((await start()).trouble).toBe('missing');
  const second = await start();
  expect(second.trouble).toBe('wrong');
  // The passwords still do not open.
  second.certStore.certificateRequest(requestOf('Борис'));
  const third = await start();
  expect(third.trouble).toBe('wrong');
  third.dataBase.run(`UPDATE LDAP_connection_params SET password = 'again'`);
  expect((await start()).trouble).toBeUndefined();
});
