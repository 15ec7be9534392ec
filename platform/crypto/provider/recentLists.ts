import { createHash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isRecent } from '../isRecent';
import { isSignedBy } from '../trust/signedBy';
import type { CertificateData } from '../x509/certificate';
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

/**
 * Under one of these names lies what an address has given of the issuer's key. Some authorities that begin with a new key publish its lists
 * at the old address, and what the old key has signed still counts: only the first key there has the shorter name.
 */
export const namesOfList = (url: string, { spki }: CertificateData): readonly [string, string] => [
  fileNameOf(url),
  fileNameOf(`${url} ${Buffer.from(spki).toString('base64')}`),
];

/** Whether the address has given this list just now: nothing newer is to be had then. */
export function isRecentList({ path, anewSince }: ListFolder, name: string): boolean {
  const file = statSync(join(path, name), { throwIfNoEntry: false });
  return !!file && file.mtimeMs >= anewSince && isRecent(file.mtimeMs, RECENT_MS);
}

/** What an address has given last of the issuer's key, if it is wanted. */
export function readList(
  folder: ListFolder,
  url: string,
  issuer: CertificateData,
  isWanted: (folder: ListFolder, name: string) => boolean = () => true,
): RevocationListData | undefined {
  for (const name of namesOfList(url, issuer)) {
    try {
      const list = isWanted(folder, name) && parseRevocationList(readFileSync(join(folder.path, name)));
      if (list && isSignedBy(list, issuer)) return list;
    } catch {
      // It is fetched again.
    }
  }
  return undefined;
}
