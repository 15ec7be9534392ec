import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { TEMP_DIR } from '../../src/constants/paths';
import { getFileInfo, makeTempSubfolder } from '../../src/backend/files';
import { TempFolders } from './TempFolders';

/** A folder that cannot be renamed, as on Windows while another program has a file in it open. */
const HELD = 'reverseProcessTab2';
vi.mock('node:fs', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:fs')>();
  const renameSync: typeof original.renameSync = (from, to) => {
    if (String(from).endsWith(HELD)) throw new Error('EPERM');
    original.renameSync(from, to);
  };
  return { ...original, renameSync };
});

it("keeps a closed tab's folder as long as a file of it is listed elsewhere", async () => {
  const folder = await makeTempSubfolder('reverseProcessTab1');
  await makeTempSubfolder('reverseProcessTab2');
  const file = join(folder, 'договор.pdf');
  writeFileSync(file, '');
  const { dirname, fromTmpDir } = await getFileInfo(file);
  expect(fromTmpDir).toBe(true);

  const folders = new TempFolders();
  await folders.keep([dirname]);
  await Promise.all([folders.remove('reverseProcessTab1'), folders.remove('reverseProcessTab2')]);
  expect(readdirSync(TEMP_DIR)).toEqual(['reverseProcessTab1']);
  await folders.keep([]);
  expect(readdirSync(TEMP_DIR)).toEqual([]);
});

it('removes what the tabs of a lost page have left, but for the files of letters that come back', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const names = ['reverseProcessTab1', 'reverseProcessTab12', 'processResultorder-7', 'print-7', HELD];
  const [, enclosing] = await Promise.all(names.map(makeTempSubfolder));
  const enclosed = JSON.stringify({ files: [{ path: join(enclosing!, 'договор.pdf') }] });
  await new TempFolders().removeLost([{ key: '7', letter: '{}', enclosed }]);
  expect(readdirSync(TEMP_DIR).sort()).toEqual(names.slice(1).sort());
  // The system deletes temp folders that are unused for days.
  rmSync(TEMP_DIR, { recursive: true });
  await new TempFolders().removeLost([]);
});
