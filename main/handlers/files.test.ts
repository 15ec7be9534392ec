import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { openDataFolder } from '../../src/backend/dataFolder';
import { DEFAULT_DOCUMENTS_DIR } from '../../src/constants/paths';
import type { Application } from '../Application';
import { BusyStack } from '../BusyStack';
import { fileHandlers } from './files';

it('has the user asked before quitting cuts off the saving of files', async () => {
  await openDataFolder();
  const [from, to] = ['from-', 'to-'].map((name) => mkdtempSync(join(tmpdir(), name)));
  const paths = ['1.pdf', '2.pdf'].map((name) => join(from!, name));
  for (const path of paths) writeFileSync(path, path);
  const isBusy = new BusyStack();
  const shell = {
    chooseFolder: () => Promise.resolve(to),
    chooseSavePath: () => Promise.resolve(join(to!, '3.pdf')),
  };
  const handlers = fileHandlers({ shell, isBusy } as unknown as Application);
  const begun = vi.spyOn(isBusy, 'push');
  await handlers.saveUploadFile({ UploadedFile: paths.map((path) => ({ path })) });
  await handlers.saveAs({ filePath: paths[0]!, extensions: ['pdf'] });
  await handlers.copyFiles(paths.map((path) => ({ path })));
  expect([readdirSync(to!), readdirSync(DEFAULT_DOCUMENTS_DIR)]).toEqual([
    ['1.pdf', '2.pdf', '3.pdf'],
    ['1.pdf', '2.pdf'],
  ]);
  expect([begun.mock.calls.length, isBusy.isEmpty]).toEqual([3, true]);
});
