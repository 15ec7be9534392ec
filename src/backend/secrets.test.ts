/*
 * Exercises sealing against real key files in temporary folders. Each `secretsIn` call has its own
 * key in memory, so a second instance on the same path stands for another process or a restart.
 * Several tests swap, remove or damage the key file between sealing and opening, which makes the
 * order of their steps essential.
 */
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { makeSecretKey, secretsIn } from './secrets';

/**
 * A folder for each key, because copies of used keys are kept beside the key file and would
 * otherwise mix.
 */
const newKeyFile = () => join(mkdtempSync(join(tmpdir(), 'key-')), 'secret.key');

it('opens in one process what another has sealed, and passes older plain values', () => {
  const keyFile = newKeyFile();
  makeSecretKey(keyFile);
  // The second call finds a valid key and must leave it as it is.
  makeSecretKey(keyFile);
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  const [main, worker] = [secretsIn(keyFile), secretsIn(keyFile)];
  const sealed = main.seal('пароль');
  expect(sealed).not.toContain('пароль');
  expect(main.seal(sealed)).toBe(sealed);
  // A fresh random IV makes equal texts differ once sealed.
  expect(main.seal('пароль')).not.toBe(sealed);
  expect(worker.open(sealed)).toBe('пароль');
  expect(worker.open('plain')).toBe('plain');
  expect(worker.openBytes(main.sealBytes(new Uint8Array([1, 2])))).toEqual(Buffer.from([1, 2]));
});

it('opens nothing that was changed or sealed under another key', () => {
  const [one, other] = [newKeyFile(), newKeyFile()].map((keyFile) => {
    makeSecretKey(keyFile);
    return secretsIn(keyFile);
  });
  const sealed = one!.sealBytes(new Uint8Array(5));
  expect(() => other!.openBytes(sealed)).toThrow();
  // The last byte belongs to the encrypted body, so the authentication tag no longer matches.
  sealed[sealed.length - 1]! ^= 1;
  expect(() => one!.openBytes(sealed)).toThrow();
});

it('loses nothing when the key file is replaced or removed while the program runs', () => {
  const [keyFile, copied] = [newKeyFile(), newKeyFile()];
  [keyFile, copied].forEach((path) => makeSecretKey(path));
  const running = secretsIn(keyFile);
  const before = running.seal('до');
  copyFileSync(copied, keyFile);
  // Sealing rereads the file, so this already uses the copied key.
  const after = running.seal('после');
  expect(secretsIn(copied).open(after)).toBe('после');
  rmSync(keyFile);
  // With no file to read, the key in memory is used, and its copy is still in the folder.
  const without = running.seal('без');
  makeSecretKey(keyFile);
  const restarted = secretsIn(keyFile);
  // The restarted instance reads a third key and needs the kept copies for all three values.
  expect([before, after, without].map((sealed) => restarted.open(sealed))).toEqual(['до', 'после', 'без']);
  for (const name of readdirSync(dirname(keyFile)))
    expect(statSync(join(dirname(keyFile), name)).mode & 0o777).toBe(0o600);
});

it('keeps the key of an earlier start when a profile is copied over the folder', () => {
  const [keyFile, copied] = [newKeyFile(), newKeyFile()];
  [keyFile, copied].forEach((path) => makeSecretKey(path));
  const before = secretsIn(keyFile).seal('до');
  copyFileSync(copied, keyFile);
  // The copied key has the right length, so it stays; the earlier one survives only as the copy
  // made while sealing.
  makeSecretKey(keyFile);
  expect(secretsIn(keyFile).open(before)).toBe('до');
});

it('seals nothing under a key that no file can hold, and still opens what it can', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const keyFile = newKeyFile();
  makeSecretKey(keyFile);
  const running = secretsIn(keyFile);
  const sealed = running.seal('до');
  renameSync(dirname(keyFile), `${dirname(keyFile)}.away`);
  // The key is still in memory, but its copy can't be written to a missing folder.
  expect(() => running.seal('без')).toThrow('ENOENT');
  expect(running.open(sealed)).toBe('до');
});

it('sets a damaged key aside and starts with a new one', () => {
  const keyFile = newKeyFile();
  // Five bytes instead of 32 count as damage.
  writeFileSync(keyFile, 'short');
  makeSecretKey(keyFile);
  const damaged = readdirSync(join(keyFile, '..')).find((name) => name.includes('damaged'));
  expect(readFileSync(join(keyFile, '..', damaged!), 'utf8')).toBe('short');
  expect(readFileSync(keyFile)).toHaveLength(32);
});
