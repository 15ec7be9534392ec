import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, unlinkSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isPublicKey } from '../algorithms/zodeSignature';
import { toHex } from '../bytes';
import { nodePublicKey } from '../keys/nodeKeys';
import { encodePkcs8, parsePkcs8, publicKeyOfPrivate, type PrivateKey } from '../keys/privateKey';
import { parsePublicKey } from '../keys/publicKey';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { createFile, makePrivateFolder, replaceFile } from './files';
import { log } from './log';
import { WatchedFolder } from './watchedFolder';

/** Encrypts secrets for storage on disk, and decrypts them. */
export interface Sealing {
  readonly seal: (secret: Uint8Array) => Uint8Array;
  readonly open: (sealed: Uint8Array) => Uint8Array;
}

export interface KeyContainer {
  /** The plain name: chosen by the user, taken from an imported file, or generated. */
  readonly name: string;
  /** Base name of the container's files: a digest of `name`, because `name` may contain any characters. */
  readonly unique: string;
  /** Has the form `\\.\LOCATION\name`. */
  readonly fullName: string;
  readonly exportable: boolean;
  /** DER of the public key's SubjectPublicKeyInfo. */
  readonly spki: Uint8Array;
  readonly certificate: CertificateData | undefined;
}

interface KeyFile {
  readonly name: string;
  readonly exportable: boolean;
  readonly spki: string;
  readonly sealedKey: string;
}

interface Listing {
  readonly parts: ReadonlyMap<string, Part>;
  readonly byUnique: ReadonlyMap<string, KeyContainer>;
  readonly byKey: ReadonlyMap<string, KeyContainer>;
}

type Part = { readonly key: KeyFile } | { readonly certificate: CertificateData };

const LOCATION = 'Хранилище ключей';
const FULL_NAME = /^(\\\\\.\\[^\\]*\\)+/;

/** Returns the name without the location that a full name (`\\.\LOCATION\name`) begins with. */
export const plainName = (name: string): string => name.replace(FULL_NAME, '').trim();

const marks = new WeakMap<Uint8Array, string>();

/**
 * Returns the same text for the same public key. For ZODE keys, this holds even if the parameters are encoded differently: CAs do
 * not always copy them exactly from the request.
 */
export function publicKeyId(spki: Uint8Array): string {
  let mark = marks.get(spki);
  if (mark === undefined) {
    mark = toHex(pointOf(spki) ?? spki);
    marks.set(spki, mark);
  }
  return mark;
}

/** Returns the point of a ZODE key. Undefined for all other keys, for which `publicKeyId` uses the whole `spki`. */
function pointOf(spki: Uint8Array): Uint8Array | undefined {
  try {
    return parsePublicKey(spki).zode?.point;
  } catch {
    return undefined;
  }
}

const uniqueName = (name: string): string => createHash('sha256').update(name).digest('hex').slice(0, 40);

const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64');

function readPart(name: string, content: Uint8Array, { open }: Sealing): Part | undefined {
  if (/^[0-9a-f]{40}\.cer$/.test(name)) return { certificate: parseCertificate(content) };
  if (!/^[0-9a-f]{40}\.key$/.test(name)) return undefined;
  const key = JSON.parse(Buffer.from(content).toString('utf8')) as KeyFile;
  if (uniqueName(key.name) !== name.slice(0, 40) || !key.sealedKey || !key.spki) {
    throw new Error('Контейнер ключа повреждён');
  }
  if (isKey(Buffer.from(key.spki, 'base64'))) return { key };
  // The public key is damaged: compute it from the private key.
  const pkcs8 = Uint8Array.from(open(Buffer.from(key.sealedKey, 'base64')));
  return { key: { ...key, spki: withKey(pkcs8, (opened) => base64(publicKeyOfPrivate(opened).spki)) } };
}

function isKey(spki: Uint8Array): boolean {
  try {
    const { zode } = parsePublicKey(spki);
    if (zode) return isPublicKey(zode.curve, zode.point);
    nodePublicKey(spki);
    return true;
  } catch {
    return false;
  }
}

/** Private keys, each sealed in its own file. The certificate that was issued for a key is in a file beside it. */
export class KeyContainers {
  private readonly folder: WatchedFolder<Part>;
  private listed: Listing | undefined;

  constructor(
    folder: string,
    private readonly sealing: Sealing,
    report: (path: string, error: unknown) => void,
  ) {
    makePrivateFolder(folder);
    this.folder = new WatchedFolder(folder, (name, content) => readPart(name, content, sealing), report);
  }

  get path(): string {
    return this.folder.path;
  }

  /** Paths of damaged private keys. Damaged certificates do not count, because they can be imported again. */
  damagedFiles(): string[] {
    return this.folder.damaged().filter((path) => path.endsWith('.key'));
  }

  private listing(): Listing {
    const parts = this.folder.entries();
    if (this.listed?.parts !== parts) this.listed = listingOf(parts);
    return this.listed;
  }

  list(): KeyContainer[] {
    return [...this.listing().byUnique.values()].sort((a, b) => a.name.localeCompare(b.name, 'ru'));
  }

  /** `name` may be the plain, the unique or the full name. */
  find(name: string): KeyContainer | undefined {
    const { byUnique } = this.listing();
    const plain = name.replace(FULL_NAME, '');
    return byUnique.get(plain) ?? byUnique.get(uniqueName(plain));
  }

  /** Whether there is a container with this name, even an unreadable one. */
  isTaken(name: string): boolean {
    return this.find(name) !== undefined || existsSync(this.pathOf(uniqueName(name), '.key'));
  }

  get(name: string): KeyContainer {
    const container = this.find(name);
    if (!container) throw new Error(`Не найден контейнер «${name}»`);
    return container;
  }

  /** Returns the container with the private key that belongs to this public key. */
  ofPublicKey(spki: Uint8Array): KeyContainer | undefined {
    return this.listing().byKey.get(publicKeyId(spki));
  }

  /** Throws if the container exists. Overwriting it would destroy its key. */
  create(name: string, key: PrivateKey, exportable: boolean): KeyContainer {
    if (FULL_NAME.test(name)) throw new Error('Имя контейнера не может начинаться с «\\\\.\\»');
    const unique = uniqueName(name);
    const taken = new Error(`Контейнер «${name}» уже существует`);
    if (this.find(name) ?? this.find(unique)) throw taken;
    try {
      createFile(this.pathOf(unique, '.key'), this.sealed(name, key, exportable));
    } catch (error) {
      throw (error as NodeJS.ErrnoException).code === 'EEXIST' ? taken : error;
    }
    return this.get(name);
  }

  private sealed(name: string, key: PrivateKey, exportable: boolean): Uint8Array {
    const secret = Uint8Array.from(encodePkcs8(key));
    try {
      const sealedKey = base64(this.sealing.seal(secret));
      const file: KeyFile = { name, exportable, spki: base64(publicKeyOfPrivate(key).spki), sealedKey };
      return Buffer.from(JSON.stringify(file));
    } finally {
      secret.fill(0);
    }
  }

  /**
   * Writes the key again if the stored one can no longer be decrypted, as after the loss of the sealing secret.
   * Returns whether this was necessary.
   */
  restore(container: KeyContainer, key: PrivateKey): boolean {
    const { name, unique, exportable } = container;
    const path = this.pathOf(unique, '.key');
    try {
      // Read the file, not the cache: the cache may hold a key whose file is damaged or lost.
      const part = readPart(basename(path), readFileSync(path), this.sealing);
      this.openPart(container, part).fill(0);
      return false;
    } catch {
      replaceFile(path, this.sealed(name, key, exportable));
      return true;
    }
  }

  remove(name: string): void {
    const { unique } = this.get(name);
    unlinkSync(this.pathOf(unique, '.key'));
    try {
      rmSync(this.pathOf(unique, '.cer'), { force: true });
    } catch (error) {
      // Not an error for the caller: the key is deleted, and a certificate file without a key is ignored.
      log('warning', `Cannot remove the certificate of the container "${name}"`, error);
    }
  }

  /** Returns PKCS#8. The caller must zero the bytes after use. */
  openKey(container: KeyContainer): Uint8Array {
    return this.openPart(container, this.folder.entries().get(`${container.unique}.key`));
  }

  private openPart({ name }: KeyContainer, part: Part | undefined): Uint8Array {
    if (!part || !('key' in part)) throw new Error(`Не найден контейнер «${name}»`);
    try {
      return Uint8Array.from(this.sealing.open(Buffer.from(part.key.sealedKey, 'base64')));
    } catch (error) {
      throw new Error(`Контейнер «${name}» повреждён или запечатан другим секретом`, { cause: error });
    }
  }

  /** Stores the certificate for a key, unless the present one is newer: importing an old file must not undo a renewal. */
  setCertificate(name: string, certificate: CertificateData): void {
    const container = this.get(name);
    if (publicKeyId(container.spki) !== publicKeyId(certificate.spki)) {
      throw new Error(`Сертификат выпущен не для ключа из контейнера «${container.name}»`);
    }
    const present = container.certificate;
    if (present && present.notBefore > certificate.notBefore) return;
    replaceFile(this.pathOf(container.unique, '.cer'), certificate.der);
  }

  private pathOf(unique: string, ending: '.key' | '.cer'): string {
    return join(this.folder.path, `${unique}${ending}`);
  }
}

function listingOf(parts: ReadonlyMap<string, Part>): Listing {
  const byUnique = new Map<string, KeyContainer>();
  const byKey = new Map<string, KeyContainer>();
  for (const [file, part] of parts) {
    if (!('key' in part)) continue;
    const unique = file.slice(0, -'.key'.length);
    const { name, exportable } = part.key;
    const spki = new Uint8Array(Buffer.from(part.key.spki, 'base64'));
    const mark = publicKeyId(spki);
    const beside = parts.get(`${unique}.cer`);
    const certificate = beside && 'certificate' in beside ? beside.certificate : undefined;
    const container: KeyContainer = {
      name,
      unique,
      fullName: `\\\\.\\${LOCATION}\\${name}`,
      exportable,
      spki,
      // The file may be left over from a deleted container with the same name but another key.
      certificate: certificate && publicKeyId(certificate.spki) === mark ? certificate : undefined,
    };
    byUnique.set(unique, container);
    byKey.set(mark, container);
  }
  return { parts, byUnique, byKey };
}

/** Calls `use` with the private key, and zeroes its bytes afterwards. */
export function withKey<T>(pkcs8: Uint8Array, use: (key: PrivateKey) => T): T {
  try {
    return use(parsePkcs8(pkcs8));
  } finally {
    pkcs8.fill(0);
  }
}
