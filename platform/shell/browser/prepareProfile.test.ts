/*
 * Runs `prepareProfile` on real temporary folders and checks what remains on disk. One test makes
 * writing fail as it would among files of another user, the other plants a lock that names a
 * living process.
 */
import fs, { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { prepareProfile } from './prepareProfile';

it('begins a new profile when the administrator has left files in the old one, and removes that when it can', () => {
  const data = mkdtempSync(join(tmpdir(), 'profile-'));
  const folder = join(data, 'browser');
  // Both resemble a renamed profile, but what follows the dash is not only digits, so they must
  // survive.
  const others = ['browser-printing', 'browser-1.txt'];
  for (const name of ['browser-1767300000000', ...others]) mkdirSync(join(data, name));
  prepareProfile(folder);
  const foreign = join(folder, 'foreign');
  writeFileSync(foreign, '');
  const write = fs.writeFileSync;
  const change = (changed: typeof write) => {
    fs.writeFileSync = changed;
    // Without this, the named import of `writeFileSync` in the tested module would still be the
    // old function.
    syncBuiltinESMExports();
  };
  change((...args) => {
    // Fails only while the file is in the folder: once the folder is renamed, the second attempt
    // succeeds.
    if (existsSync(foreign)) throw Object.assign(new Error('EACCES'), { code: 'EACCES' });
    write(...args);
  });
  try {
    prepareProfile(folder);
  } finally {
    change(write);
  }
  expect(readdirSync(folder)).toEqual(['Default']);
  expect(readdirSync(data).sort()).toEqual(['browser', ...others].sort());
});

it('frees a copy of the folder from the lock of the browser that runs on the other one', () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'profile-')), 'browser');
  prepareProfile(folder);
  // Host and pid are those of this test, so only the command line shows that the process is not
  // the profile's browser.
  symlinkSync(`${hostname()}-${process.pid}`, join(folder, 'SingletonLock'));
  prepareProfile(folder);
  expect(readdirSync(folder)).toEqual(['Default']);
});
