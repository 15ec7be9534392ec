/*
 * Checks in a real temporary folder that a new file gets its name although deleting fails, whereas
 * a move fails and leaves nothing in the target folder.
 */
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { moveFilePromise, writeNewFile } from '.';

// Vitest hoists this above the imports. `removeQuietly` calls `rm` itself, so its cleanup still
// works.
vi.mock('./removeFile', () => ({ removeFile: () => Promise.reject(new Error('EPERM')) }));

it('finishes a new file though nothing can be removed, and moves none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kept.'));
  const path = join(folder, 'a.txt');
  expect(await writeNewFile(path, 'a')).toBe(path);
  mkdirSync(join(folder, 'там'));
  writeFileSync(join(folder, 'b.txt'), 'b');
  await expect(moveFilePromise(join(folder, 'b.txt'), join(folder, 'там'))).rejects.toMatchObject({
    text: expect.stringContaining('EPERM') as string,
  });
  expect(readdirSync(join(folder, 'там'))).toEqual([]);
});
