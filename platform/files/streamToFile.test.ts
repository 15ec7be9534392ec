/*
 * Checks that `streamToFile` settles only once its file is closed, writes the chunks in order, and
 * rejects when the source fails, the file already exists or the signal is aborted.
 */
import { pbkdf2 } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
import { streamToFile } from './streamToFile';

async function* pieces(error?: Error) {
  yield Buffer.from('дого');
  if (error) throw error;
  yield Buffer.from('вор');
}

it('is done with a file when it fails, also while the system is slow to open it', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'stream.')), 'a');
  // Keeps the four threads busy that Node.js also uses to open files.
  const busy = Array.from({ length: 8 }, () => promisify(pbkdf2)('a', 'b', 200_000, 64, 'sha512'));
  await expect(streamToFile(pieces(new Error('оборвано')), path)).rejects.toThrow('оборвано');
  // Deletes right after the rejection, as a caller would. If `streamToFile` settled while the file
  // was still being opened, the file would appear after this line and the later check of `path`
  // would fail.
  rmSync(path, { force: true });
  await Promise.all(busy);
  await streamToFile(pieces(), `${path}.whole`);
  expect(readFileSync(`${path}.whole`, 'utf8')).toBe('договор');
  expect(existsSync(path)).toBe(false);
  await expect(streamToFile(pieces(), `${path}.whole`, { flags: 'wx' })).rejects.toThrow('EEXIST');
  await expect(streamToFile(pieces(), path, { signal: AbortSignal.abort() })).rejects.toThrow('aborted');
});
