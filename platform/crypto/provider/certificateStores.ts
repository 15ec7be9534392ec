import { createHash } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { makePrivateFolder, replaceFile } from './files';
import { WatchedFolder } from './watchedFolder';

const CATEGORIES = ['MY', 'ROOT', 'CA', 'AddressBook', 'Request'] as const;
export type Category = (typeof CATEGORIES)[number];

export type Stored =
  | { readonly type: 'CERTIFICATE'; readonly object: CertificateData }
  | { readonly type: 'CRL'; readonly object: RevocationListData };

export interface StoredItem {
  readonly category: Category;
  readonly stored: Stored;
}

const CRL_CATEGORIES: readonly Category[] = ['CA', 'ROOT'];

const ENDINGS = { CERTIFICATE: '.cer', CRL: '.crl' } as const;

/** Each file is named after the SHA-1 of its contents, so that damage is noticed. */
function readStored(name: string, content: Uint8Array): Stored | undefined {
  const [, thumbprint, ending] = /^([0-9a-f]{40})(\.cer|\.crl)$/.exec(name) ?? [];
  if (!thumbprint) return undefined;
  if (createHash('sha1').update(content).digest('hex') !== thumbprint) throw new Error('Файл повреждён');
  return ending === ENDINGS.CRL
    ? { type: 'CRL', object: parseRevocationList(content) }
    : { type: 'CERTIFICATE', object: parseCertificate(content) };
}

const known = new WeakMap<ReadonlyMap<string, Stored>, readonly RevocationListData[]>();

/**
 * Returns the revocation lists of a folder. They are cached until the folder changes, because each check of a
 * certificate needs them and a folder may hold thousands of files.
 */
function revocationListsIn(entries: ReadonlyMap<string, Stored>): readonly RevocationListData[] {
  const lists =
    known.get(entries) ??
    [...entries.values()].flatMap((stored) => (stored.type === 'CRL' ? [stored.object] : []));
  known.set(entries, lists);
  return lists;
}

/** The certificates and revocation lists of the provider: one folder for each category, one file for each object. */
export class CertificateStores {
  private readonly folders: ReadonlyMap<Category, WatchedFolder<Stored>>;

  constructor(folder: string, report: (path: string, error: unknown) => void) {
    this.folders = new Map(
      CATEGORIES.map((category) => {
        const path = join(folder, category);
        makePrivateFolder(path);
        return [category, new WatchedFolder(path, readStored, report)];
      }),
    );
  }

  get paths(): string[] {
    return [...this.folders.values()].map(({ path }) => path);
  }

  damagedFiles(): string[] {
    return [...this.folders.values()].flatMap((folder) => folder.damaged());
  }

  private folder(category: string): WatchedFolder<Stored> {
    const folder = this.folders.get(category as Category);
    if (!folder) throw new TypeError(`There is no certificate store "${category}"`);
    return folder;
  }

  /** Returns the items of these categories, or all items if `categories` is empty. */
  items(categories: readonly string[] = []): StoredItem[] {
    const wanted = CATEGORIES.filter((one) => categories.length === 0 || categories.includes(one));
    return wanted.flatMap((category) =>
      [...this.folder(category).entries().values()].map((stored) => ({ category, stored })),
    );
  }

  certificates(category: Category): CertificateData[] {
    return [...this.folder(category).entries().values()].flatMap((stored) =>
      stored.type === 'CERTIFICATE' ? [stored.object] : [],
    );
  }

  /** Searches only the categories for CAs: reading the thousands of certificates in AddressBook would take seconds. */
  revocationLists(): RevocationListData[] {
    return CRL_CATEGORIES.flatMap((category) => revocationListsIn(this.folder(category).entries()));
  }

  /** Searches `category` first, then all others, because objects with the same thumbprint are identical. */
  find(type: Stored['type'], thumbprint: string, category?: string): Stored | undefined {
    const name = `${thumbprint.toLowerCase()}${ENDINGS[type]}`;
    const first = this.folders.get(category as Category)?.get(name);
    if (first) return first;
    for (const folder of this.folders.values()) {
      const found = folder.get(name);
      if (found) return found;
    }
    return undefined;
  }

  add(category: string, { type, object }: Stored): void {
    replaceFile(join(this.folder(category).path, `${object.thumbprint}${ENDINGS[type]}`), object.der);
  }

  remove(category: string, { type, object }: Stored): void {
    const path = join(this.folder(category).path, `${object.thumbprint}${ENDINGS[type]}`);
    if (!existsSync(path)) throw new Error(`В хранилище ${category} нет этого объекта`);
    rmSync(path, { force: true });
  }
}
