import { statSync, watch } from 'node:fs';
import { log } from './log';
import { provider } from './provider';

/** `onChange` is called after this time without events: one file causes several events, and an import writes several files. */
const DEBOUNCE_MS = 200;

const foldersOfProvider = (): string[] => {
  const { stores, containers } = provider();
  return [...stores.paths, containers.path];
};

/**
 * Time (ms since the epoch) when certificates, revocation lists or keys last changed or a revocation was last
 * announced, even if the program was not running then.
 */
export const providerChangedAt = (): number =>
  Math.max(...[provider().settings.folder, ...foldersOfProvider()].map((folder) => statSync(folder).mtimeMs));

/**
 * Calls `onChange` when any process has changed certificates, revocation lists or keys, or has announced a revocation
 * (`announceChange`); `at` is the time of the last change. Does nothing without a provider or if the system cannot watch
 * folders. Does not keep the process alive.
 */
export function watchProvider(onChange: (at: number) => void): void {
  let timer: NodeJS.Timeout | undefined;
  const notice = (): void => {
    const at = Date.now();
    clearTimeout(timer);
    timer = setTimeout(() => onChange(at), DEBOUNCE_MS).unref();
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
