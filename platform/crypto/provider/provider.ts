import { randomUUID } from 'node:crypto';
import { accessSync, constants, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CertificateStores } from './certificateStores';
import { makePrivateFolder, UNFINISHED } from './files';
import { KeyContainers, type Sealing } from './keyContainers';
import { log } from './log';
import { inPem, sendRequest } from '../trust/http';
import { RevocationData } from './revocationData';

export interface ProviderSettings extends Sealing {
  /** Holds certificates, revocation lists and keys. Several processes may use it at once. */
  readonly folder: string;
  /**
   * Called for each file that cannot be read, except fetched revocation data. The file stays in place, and all others remain
   * usable.
   */
  readonly onDamagedFile?: (path: string, error: unknown) => void;
}

/** An announcement waits this long, because several checks may notice the same revocation at once. */
const DEBOUNCE_MS = 50;
/** Minimum time between two announcements, because each one makes all processes repeat their checks. */
const MIN_INTERVAL_MS = 10_000;

/** The stores and key containers of one folder. */
export class Provider {
  readonly stores: CertificateStores;
  readonly containers: KeyContainers;
  readonly revocationData: RevocationData;
  private announcement?: NodeJS.Timeout;
  private announcedAt = -Infinity;

  constructor(readonly settings: ProviderSettings) {
    const { folder, onDamagedFile } = settings;
    const report = (path: string, error: unknown): void => {
      log('error', `Cannot read ${path}`, error);
      onDamagedFile?.(path, error);
    };
    makePrivateFolder(folder);
    this.stores = new CertificateStores(join(folder, 'stores'), report);
    this.containers = new KeyContainers(join(folder, 'keys'), settings, report);
    this.revocationData = new RevocationData(
      folder,
      (request) => sendRequest({ ...request, trustedRoots: this.trustedRoots }),
      () => this.announceChange(),
    );
  }

  /** PEM texts, for TLS connections. */
  get trustedRoots(): string[] {
    return inPem(this.stores.certificates('ROOT'));
  }

  /**
   * Tells all `watchProvider` callers, in every process, that new revocation data may change verdicts. They repeat
   * all their checks then, so many revocations in a row are announced together.
   */
  announceChange(): void {
    try {
      // `providerChangedAt` reads this time, so the next start learns of the change if the program ends before the announcement.
      utimesSync(this.settings.folder, new Date(), new Date());
    } catch (error) {
      log('warning', 'The next start will not know of a revocation', error);
    }
    const isDueIn = this.announcedAt + MIN_INTERVAL_MS - performance.now();
    this.announcement ??= setTimeout(() => this.announce(), Math.max(isDueIn, DEBOUNCE_MS)).unref();
  }

  private announce(): void {
    this.announcement = undefined;
    this.announcedAt = performance.now();
    try {
      const mark = join(this.stores.paths[0]!, `${UNFINISHED}${randomUUID()}`);
      writeFileSync(mark, '', { mode: 0o600 });
      rmSync(mark);
    } catch (error) {
      log('warning', 'Others will learn later of a revocation', error);
    }
  }
}

let current: Provider | undefined;

/**
 * Opens the provider's folder. Each process calls this once, before it uses anything else of this layer. Returns
 * false if the folder cannot be used; `provider()` throws then.
 */
export function configureProvider(settings: ProviderSettings | undefined): boolean {
  current = undefined;
  try {
    if (settings) current = new Provider(settings);
  } catch (error) {
    log('error', 'The folder of the provider cannot be used', error);
  }
  return current !== undefined;
}

/**
 * Opens the provider in a signing thread, which uses it only to check certificates. The thread gets the private key
 * from its caller.
 */
export function openWithoutKeys(folder: string): void {
  if (current?.settings.folder === folder) return;
  const refuse = (): never => {
    throw new Error('Keys are not opened in threads');
  };
  configureProvider({ folder, seal: refuse, open: refuse });
}

export function isProviderReady(): boolean {
  if (!current) return false;
  try {
    accessSync(current.settings.folder, constants.R_OK | constants.W_OK | constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function provider(): Provider {
  if (!current) throw new Error('CSP is not available');
  return current;
}
