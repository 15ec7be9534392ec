/*
 * Tests what happens to the data folder over several starts of the program, all within one
 * process. `start` closes the previous instance, discards the loaded modules and imports them
 * again, so variables such as `isKeyNew` begin afresh while the files on disk remain. Objects from
 * an earlier `start` belong to a closed database, so each step uses those of the latest one.
 */
import fs, { chmodSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { basename, join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { PATH_TO_APP_DATA_DIR, PATH_TO_SECRET_KEY, PROVIDER_DIR } from '../constants/paths';

let end = () => {};

/** Simulates a restart of the program. */
async function start() {
  // Must come before the reset, because `end` belongs to the old modules and closes the database
  // that they opened.
  end();
  vi.resetModules();
  const folder = await import('./dataFolder');
  await folder.openDataFolder();
  end = folder.closeDataFolder;
  // Imported after the same reset, so these are the very objects that `openDataFolder` has just
  // opened.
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
  const key = readFileSync(PATH_TO_SECRET_KEY);
  rmSync(PATH_TO_SECRET_KEY);
  expect((await start()).trouble).toBeUndefined();
  // Other files whose names begin like that of the key can replace it, so the key is lost only
  // when they are deleted too.
  const isKey = (name: string) => name.startsWith(basename(PATH_TO_SECRET_KEY));
  for (const name of readdirSync(PATH_TO_APP_DATA_DIR).filter(isKey))
    rmSync(join(PATH_TO_APP_DATA_DIR, name));
  // This start creates a new key and reports "missing". The next one finds that key in place, but
  // it opens nothing, so the answer becomes "wrong".
  expect((await start()).trouble).toBe('missing');
  const second = await start();
  expect(second.trouble).toBe('wrong');
  // The passwords still cannot be decrypted.
  second.certStore.certificateRequest(requestOf('Борис'));
  // One container that opens is enough for `findKeyTrouble`, so after the new request only the old
  // password still causes trouble.
  const third = await start();
  expect(third.trouble).toBe('wrong');
  third.dataBase.run(`UPDATE LDAP_connection_params SET password = 'again'`);
  expect((await start()).trouble).toBeUndefined();

  // When the original key file is restored, keys that were sealed in the meantime can still be opened.
  writeFileSync(PATH_TO_SECRET_KEY, key);
  const last = await start();
  expect(last.trouble).toBeUndefined();
  const { utils } = await import('../../platform/crypto');
  const containers = utils.Csp.enumContainers(80);
  // Checks both containers, one sealed with each key, since `findKeyTrouble` would be content with
  // one.
  expect(containers.map(({ unique }) => utils.Csp.canOpenContainer(unique))).toEqual([true, true]);
});

it('gives contacts and profiles of earlier versions the text of certificates that they only name', async () => {
  const first = await start();
  const made = first.certStore.certificateRequest(requestOf('Глеб'));
  const named = { hash: made.thumbprint, subjectFriendlyName: 'Глеб' };
  // No certificate has this hash, so the entry must come through unchanged.
  const unknown = { hash: 'ab' };
  first.dataBase.run(
    'INSERT INTO local_contacts (certificates) VALUES (?)',
    JSON.stringify([named, unknown]),
  );
  first.dataBase.run('INSERT INTO local_contacts (certificates) VALUES (?)', '["damaged"]');
  // Profiles carry the thumbprint in upper case at the end of an id, not in a `hash`.
  const ofProfile = { id: `CRYPTOPRO_MY_${made.thumbprint.toUpperCase()}` };
  const profile = { profileName: 'Мой', selectedCertificatesOfEncryption: [null, ofProfile, unknown] };
  first.dataBase.run('INSERT INTO sign_profiles (profile) VALUES (?)', JSON.stringify(profile));
  const { dataBase } = await start();
  const x509 = made.export().toString('base64');
  const lists = dataBase.rows<{ text: string }>(
    'SELECT certificates AS text FROM local_contacts ORDER BY id',
  );
  expect(lists.map(({ text }) => JSON.parse(text) as unknown)).toEqual([
    [expect.objectContaining({ ...named, x509 }), unknown],
    ['damaged'],
  ]);
  const { text } = dataBase.row<{ text: string }>(
    'SELECT profile AS text FROM sign_profiles ORDER BY id DESC',
  )!;
  expect(JSON.parse(text)).toEqual({
    ...profile,
    selectedCertificatesOfEncryption: [null, expect.objectContaining({ ...ofProfile, x509 }), unknown],
  });
});

it('opens on a shared drive that flushes nothing, and gives all to a user who alone may set modes there', async () => {
  end();
  end = () => {};
  chmodSync(PROVIDER_DIR, 0o755);
  rmSync(PATH_TO_SECRET_KEY);
  // The originals are kept for the `finally` block, and because the replacement of `chmodSync`
  // passes other paths on to the real one.
  const { chmodSync: setMode, fsyncSync } = fs;
  const change = (functions: Partial<typeof fs>) => {
    Object.assign(fs, functions);
    // Without this, modules that import the functions of `node:fs` by name would still get the
    // real ones.
    syncBuiltinESMExports();
  };
  const refuse = (code: string) => {
    throw Object.assign(new Error(code), { code });
  };
  change({
    chmodSync: (path, mode) =>
      String(path).startsWith(PATH_TO_APP_DATA_DIR) ? refuse('EPERM') : setMode(path, mode),
    fsyncSync: () => refuse('EINVAL'),
  });
  try {
    const { certStore } = await start();
    expect(certStore.certificateRequest(requestOf('Вера')).subjectFriendlyName).toBe('Вера');
  } finally {
    change({ chmodSync: setMode, fsyncSync });
  }
});
