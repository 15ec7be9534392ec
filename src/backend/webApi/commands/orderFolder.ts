import { mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeTempSubfolder } from '../../files';
import type { Command } from '../runningCommands';

/** For the files that come with an order. What is not removed goes when the program ends. */
export const makeOrderFolder = async ({ key }: Command): Promise<string> =>
  mkdtemp(join(await makeTempSubfolder('APIDownload'), `${key}-`));

export const removeOrderFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true }).catch((error: unknown) => console.error(error));
