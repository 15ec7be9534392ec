import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeTempSubfolder } from '../../files';
import type { Command } from '../runningCommands';

/** For the files that come with an order. What is not removed goes when the program ends. */
export async function makeOrderFolder({ key }: Command): Promise<string> {
  const folder = join(await makeTempSubfolder('APIDownload'), key);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}

export const removeOrderFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true }).catch((error: unknown) => console.error(error));
