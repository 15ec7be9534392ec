import { statSync, watch } from 'node:fs';
import { log } from './log';
import { provider } from './provider';

/** A file comes with several events, and an import with several files. */
const QUIET_MS = 200;

const foldersOfProvider = (): string[] => {
  const { stores, containers } = provider();
  return [...stores.paths, containers.path];
};

/** When certificates, lists or keys last came or went, or a revocation was heard of, also while nobody was watching. */
export const providerChangedAt = (): number =>
  Math.max(...[provider().settings.folder, ...foldersOfProvider()].map((folder) => statSync(folder).mtimeMs));

/**
 * Tells that certificates, lists or keys have changed, whichever process has changed them: `at` is when the last change was
 * noticed. Without the provider, or where the system cannot watch folders, nothing is told. Keeps no process alive.
 */
export function watchProvider(onChange: (at: number) => void): void {
  let timer: NodeJS.Timeout | undefined;
  const notice = (): void => {
    const at = Date.now();
    clearTimeout(timer);
    timer = setTimeout(() => onChange(at), QUIET_MS).unref();
  };
  try {
    for (const folder of foldersOfProvider()) {
      const watcher = watch(folder, { persistent: false }, notice);
      watcher.on('error', (error) => log('error', `Cannot watch ${folder}`, error));
    }
  } catch (error) {
    log('error', 'Changes of the stores by others will not be noticed', error);
  }
}
