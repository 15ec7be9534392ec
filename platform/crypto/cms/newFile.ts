import {
  chmodSync,
  closeSync,
  fstatSync,
  openSync,
  realpathSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { renameFileSync } from '../../files/renameFile';
import { syncToDisk } from '../../files/syncToDisk';
import { throwIfCancelled } from '../threads/cancellation';
import type { Encoding } from './content';
import { PemEncoder } from './pemEncoder';
import { partialFilePath } from './partialFilePath';

/** Receives an encoded structure in chunks. */
export interface Sink {
  write(bytes: Uint8Array): void;
}

/**
 * Writes a temporary file beside the target and renames it when it is complete. So the target may be the file that is being read,
 * and stays intact after a failure.
 */
class NewFile implements Sink {
  private readonly target: string;
  private readonly path: string;
  private readonly old: { readonly mode: number; readonly size: number } | undefined;
  private readonly encoder: PemEncoder | undefined;
  private file: number | undefined;

  constructor(target: string, encoding: Encoding = 'DER') {
    const existing = statSync(target, { throwIfNoEntry: false });
    if (existing?.isDirectory()) throw new Error(`${target} — это папка`);
    // Replace the file that a symbolic link points to, not the link.
    this.target = existing ? realpathSync(target) : target;
    this.old = existing;
    this.path = partialFilePath(this.target);
    this.encoder = encoding === 'PEM' ? new PemEncoder((text) => this.writeAll(text)) : undefined;
    this.file = openSync(this.path, 'wx');
  }

  write(bytes: Uint8Array): void {
    if (this.encoder) this.encoder.write(bytes);
    else this.writeAll(bytes);
  }

  private writeAll(bytes: Uint8Array): void {
    throwIfCancelled();
    for (let done = 0; done < bytes.length;) done += writeSync(this.file!, bytes, done);
  }

  /** Moves the complete file to the target. */
  keep(): void {
    this.encoder?.end();
    if (this.old) {
      // Set the mode only if it differs: on a network drive where one user owns all files, `chmod` fails for others.
      if (fstatSync(this.file!).mode !== this.old.mode) chmodSync(this.path, this.old.mode);
      // Without `syncToDisk`, a power failure could lose both the old and the new content. An empty old file has nothing to lose:
      // it only reserved the name.
      if (this.old.size > 0) syncToDisk(this.file!);
    }
    this.close();
    renameFileSync(this.path, this.target);
  }

  /** Deletes the partial file; a no-op after `keep`. */
  discard(): void {
    this.close();
    rmSync(this.path, { force: true });
  }

  private close(): void {
    if (this.file !== undefined) closeSync(this.file);
    this.file = undefined;
  }
}

/** Writes a file with `fill`. If `fill` throws, the target stays as it was. */
export function writeNewFile(target: string, encoding: Encoding, fill: (file: Sink) => void): void {
  const file = new NewFile(target, encoding);
  try {
    fill(file);
    file.keep();
  } finally {
    file.discard();
  }
}

/** Like `writeNewFile`, but returns the bytes. */
export function encodeInMemory(encoding: Encoding, fill: (sink: Sink) => void): Uint8Array {
  const parts: Uint8Array[] = [];
  const take = (bytes: Uint8Array) => void parts.push(bytes.slice());
  const encoder = encoding === 'PEM' ? new PemEncoder(take) : undefined;
  fill(encoder ?? { write: take });
  encoder?.end();
  return new Uint8Array(Buffer.concat(parts));
}
