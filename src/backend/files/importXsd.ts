import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { copyFile } from '../../../platform/files/copyFile';
import { renameFile } from '../../../platform/files/renameFile';
import { SHIPPED_XSD_DIR, XSD_DIR } from '../../constants/paths';
import { flushToDisk } from './flushToDisk';

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

/** Copies the shipped XML schemas that are missing. Existing schemas are kept, even if they differ. */
export async function importXsd(from = SHIPPED_XSD_DIR, to = XSD_DIR): Promise<void> {
  const present = await namesIn(to);
  const missing = (await namesIn(from)).filter((name) => name.endsWith('.xsd') && !present.includes(name));
  await Promise.all(missing.map((name) => copyWhole(join(from, name), join(to, name))));
}

/** Renames the copy only when it is complete. An incomplete schema would never be replaced. */
async function copyWhole(file: string, target: string): Promise<void> {
  const beside = `${target}.${process.pid}.new`;
  try {
    await copyFile(file, beside);
    await flushToDisk(beside);
    await renameFile(beside, target);
  } catch (cause) {
    await rm(beside, { force: true });
    console.error(`importXsd: ${target}`, cause);
  }
}
