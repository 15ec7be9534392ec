import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import {
  closeSync,
  existsSync,
  linkSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '../../platform/crypto/provider/files';
import { restrictToOwner } from '../../platform/files/restrictToOwner';
import { renameFileSync } from '../../platform/files/renameFile';
import { syncFolder, syncToDisk } from '../../platform/files/syncToDisk';
import { PATH_TO_SECRET_KEY } from '../constants/paths';

/**
 * Encrypts passwords and private keys on disk with AES-256-GCM. The key is in a file of its own, which only the owner can read,
 * so a copy of the database reveals no passwords.
 */
export interface Secrets {
  /** Returns empty texts and texts that are already sealed unchanged. */
  readonly seal: (text: string) => string;
  /** Returns texts without `SEALED_PREFIX` unchanged, because older databases contain unsealed passwords. */
  readonly open: (text: string) => string;
  readonly sealBytes: (bytes: Uint8Array) => Uint8Array;
  readonly openBytes: (sealed: Uint8Array) => Uint8Array;
}

export const SEALED_PREFIX = 'sealed:1:';
const ALGORITHM = 'aes-256-gcm';
const [KEY_BYTES, IV_BYTES, TAG_BYTES] = [32, 12, 16];

const isSealed = (text: string): boolean => text.startsWith(SEALED_PREFIX);

export function secretsIn(keyFile: string): Secrets {
  let key: Buffer | undefined;
  /**
   * Reads the key file each time, because the user may restore a backup while the program runs. Keeps a copy of each key, so that
   * data sealed with it can still be opened after the key file is replaced.
   */
  const getKey = (): Buffer => {
    let found = key;
    try {
      found = readKey(keyFile);
    } catch (error) {
      if (!found) throw error;
    }
    keepKey(keyFile, found);
    return (key = found);
  };

  const sealBytes = (bytes: Uint8Array): Uint8Array => {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv(ALGORITHM, getKey(), iv);
    const body = Buffer.concat([cipher.update(bytes), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), body]);
  };
  const openBytes = (sealed: Uint8Array): Uint8Array => {
    const [iv, tag] = [sealed.subarray(0, IV_BYTES), sealed.subarray(IV_BYTES, IV_BYTES + TAG_BYTES)];
    if (tag.length < TAG_BYTES) throw new Error('A sealed value is cut off');
    const openWith = (one: Buffer): Uint8Array => {
      const decipher = createDecipheriv(ALGORITHM, one, iv).setAuthTag(tag);
      return Buffer.concat([decipher.update(sealed.subarray(IV_BYTES + TAG_BYTES)), decipher.final()]);
    };
    try {
      return openWith(getKey());
    } catch (error) {
      const files = [keyFile, ...keptKeys(keyFile)];
      for (const find of [() => key!, ...files.map((file) => () => readKey(file))])
        try {
          return openWith(find());
        } catch {
          // The value was sealed with another key, so try the next one.
        }
      throw error;
    }
  };
  return {
    sealBytes,
    openBytes,
    seal: (text) =>
      text === '' || isSealed(text)
        ? text
        : SEALED_PREFIX + Buffer.from(sealBytes(Buffer.from(text))).toString('base64url'),
    open: (text) =>
      isSealed(text)
        ? Buffer.from(openBytes(Buffer.from(text.slice(SEALED_PREFIX.length), 'base64url'))).toString()
        : text,
  };
}

export const { seal, open, sealBytes, openBytes } = secretsIn(PATH_TO_SECRET_KEY);

function readKey(keyFile: string): Buffer {
  const key = readFileSync(keyFile);
  if (key.length !== KEY_BYTES) throw new Error(`${keyFile}: ${KEY_BYTES} bytes expected, got ${key.length}`);
  return key;
}

/** Saves a copy of the key beside the key file, so that older data can still be decrypted if the key file is replaced. */
function keepKey(keyFile: string, key: Buffer): void {
  const kept = `${keyFile}.${createHash('sha256').update(key).digest('hex').slice(0, 16)}`;
  if (!existsSync(kept)) replaceFile(kept, key);
}

function keptKeys(keyFile: string): string[] {
  const [folder, start] = [dirname(keyFile), `${basename(keyFile)}.`];
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names
    .filter((name) => name.startsWith(start) && /^[\da-f]{16}$/.test(name.slice(start.length)))
    .map((name) => join(folder, name));
}

/**
 * Creates the key file if it is missing or damaged, and returns whether it was. Only for the main process, before the workers
 * start.
 */
export function makeSecretKey(keyFile = PATH_TO_SECRET_KEY): boolean {
  try {
    readKey(keyFile);
    restrictToOwner(keyFile);
    return false;
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code;
    // The key file has the wrong length. Keep it, because the user may be able to repair it.
    if (code === undefined) renameSync(keyFile, `${keyFile}.damaged-${Date.now()}`);
    else if (code !== 'ENOENT') throw error;
  }
  const beside = `${keyFile}.${process.pid}-${Date.now()}.new`;
  const file = openSync(beside, 'wx', 0o600);
  try {
    writeSync(file, randomBytes(KEY_BYTES));
    syncToDisk(file);
    putInPlace(beside, keyFile);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  } finally {
    closeSync(file);
    rmSync(beside, { force: true });
  }
  // Data will be sealed with this key from now on, so a power cut must not remove the new file from its folder.
  syncFolder(dirname(keyFile));
  return true;
}

/** Moves the new key file into place. Throws EEXIST if another process has created one in the meantime. */
function putInPlace(file: string, keyFile: string): void {
  try {
    linkSync(file, keyFile);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error;
    // Some removable disks have no hard links. There, an empty file reserves the name until the key file replaces it.
    closeSync(openSync(keyFile, 'wx', 0o600));
    renameFileSync(file, keyFile);
  }
}
