import { rm } from 'node:fs/promises';

/** For cleaning up after a failure: an error here must not hide the original one. */
export const removeQuietly = (path: string): Promise<void> => rm(path, { force: true }).catch(() => {});
