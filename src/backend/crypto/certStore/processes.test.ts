/*
 * Checks that two processes share the certificate store. A store that has already been read as
 * empty must show what a child process imports, and a removal made through it must reach the
 * child, which is expected to end by itself.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { openssl, testFile, testWorld } from '../../../../platform/crypto/test/openssl';
import { buildBundle } from '../../../../test/buildBundle';
import { makeDefaultDirsSync } from '../../files';
import { makeSecretKey } from '../../secrets';
import { CertStore } from './CertStore';

it('shows at once what another process imports, with its key, and lets it see what is removed', async () => {
  makeDefaultDirsSync();
  makeSecretKey();
  const { keyFile, certificateFile } = testWorld().ivan;
  const files = ['-inkey', keyFile, '-in', certificateFile, '-passout', 'pass:1'];
  const path = testFile('shared.pfx', openssl(['pkcs12', '-export', ...files]));
  const store = new CertStore();
  expect(store.items).toEqual([]);

  const program = await buildBundle(join(import.meta.dirname, 'importAndWatch.fixture.ts'));
  const other = spawn(process.execPath, [program, path, '1'], { stdio: ['ignore', 'pipe', 'inherit'] });
  // Listening starts before the first output is awaited, because an exit event that fires with no
  // listener is lost and the last await would hang.
  const ended = once(other, 'exit');
  await once(other.stdout, 'data');
  const [ivan] = store.items;
  expect(store.privateKeyContainerTest(ivan!)).toMatchObject({ success: true });
  store.removeContainerByCeritificate(ivan!);
  expect(await ended).toEqual([0, null]);
  rmSync(dirname(program), { recursive: true });
});
