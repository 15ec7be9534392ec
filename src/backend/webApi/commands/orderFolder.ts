import { mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeTempSubfolder } from '../../files';
import type { Command } from '../runningCommands';

/** Creates a temporary folder for the files of a command. If it is not removed before, it is deleted when the program ends. */
export const makeOrderFolder = async ({ key }: Command): Promise<string> =>
  mkdtemp(join(await makeTempSubfolder('APIDownload'), `${key}-`));

export const removeOrderFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true }).catch((error: unknown) => console.error(error));
