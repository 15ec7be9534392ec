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
  /** Where certificates, lists and keys lie; several processes may use it at once. */
  readonly folder: string;
  /** Hears of a file that cannot be read; it stays where it is, and everything else goes on working. */
  readonly onDamagedFile?: (path: string, error: unknown) => void;
}

/** One revocation may be noticed in several places. */
const TOGETHER_MS = 50;
/** Between two announcements. */
const GATHER_MS = 10_000;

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

  /** In PEM, for protected connections. */
  get trustedRoots(): string[] {
    return inPem(this.stores.certificates('ROOT'));
  }

  /**
   * An authority has told something that turns verdicts round: whoever watches, in any process, hears of it soon as of a change of
   * the stores. He then looks at everything anew, which must not happen for each of hundreds who are revoked together.
   */
  announceChange(): void {
    try {
      // The program may end before all have heard it: its next start sees it here, see `providerChangedAt`.
      utimesSync(this.settings.folder, new Date(), new Date());
    } catch (error) {
      log('warning', 'The next start will not know of a revocation', error);
    }
    const isDueIn = this.announcedAt + GATHER_MS - performance.now();
    this.announcement ??= setTimeout(() => this.announce(), Math.max(isDueIn, TOGETHER_MS)).unref();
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
 * Hands in the provider's folder and the sealing functions, once for each process and before anything else. False
 * when the folder cannot be used: then there is no provider, and whatever needs one fails.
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

/** For threads: they check certificates as the process does, and get the one key that they need from it. */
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
