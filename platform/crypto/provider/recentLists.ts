import { createHash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';

/** Authorities revoke at any time: what they have said is asked for anew after this, though it may hold for weeks. */
export const RECENT_MS = 60 * 60_000;

/** Where the lists lie that certificates' addresses have given, for other threads as well. */
export interface ListFolder {
  readonly path: string;
  /** By the date: what came before does not count as recent. */
  readonly anewSince: number;
}

export const fileNameOf = (mark: string): string => `${createHash('sha256').update(mark).digest('hex')}.crl`;

/** Whether the address has given its list just now: nothing newer is to be had then. */
export function isRecent({ path, anewSince }: ListFolder, url: string): boolean {
  const file = statSync(join(path, fileNameOf(url)), { throwIfNoEntry: false });
  return !!file && file.mtimeMs >= anewSince && Math.abs(Date.now() - file.mtimeMs) < RECENT_MS;
}

export function readRecentList(folder: ListFolder, url: string): RevocationListData | undefined {
  try {
    return isRecent(folder, url)
      ? parseRevocationList(readFileSync(join(folder.path, fileNameOf(url))))
      : undefined;
  } catch {
    // It is fetched again.
    return undefined;
  }
}
