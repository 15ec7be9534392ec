import { rm } from 'node:fs/promises';

/** For cleaning up after a failure, which is to be told and not what goes wrong here. */
export const removeQuietly = (path: string): Promise<void> => rm(path, { force: true }).catch(() => {});
