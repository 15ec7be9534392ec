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
import { unfinishedFile } from './unfinishedFile';

/** Takes a structure piece by piece. */
export interface Sink {
  write(bytes: Uint8Array): void;
}

/**
 * A file that grows beside its target and takes the target's place only when it is complete: the target may be
 * the very file that is read meanwhile, and a failure leaves nothing behind.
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
    // What a link leads to is replaced, not the link.
    this.target = existing ? realpathSync(target) : target;
    this.old = existing;
    this.path = unfinishedFile(this.target);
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

  /** Puts the complete file in its place. */
  keep(): void {
    this.encoder?.end();
    if (this.old) {
      // A shared drive may give all its files to one owner: nobody else may set their mode, and all have the same.
      if (fstatSync(this.file!).mode !== this.old.mode) chmodSync(this.path, this.old.mode);
      // The old file is about to go: the new one has to be on the disk by then. An empty one only kept a name.
      if (this.old.size > 0) syncToDisk(this.file!);
    }
    this.close();
    renameFileSync(this.path, this.target);
  }

  /** Leaves nothing of it; does no harm after `keep`. */
  discard(): void {
    this.close();
    rmSync(this.path, { force: true });
  }

  private close(): void {
    if (this.file !== undefined) closeSync(this.file);
    this.file = undefined;
  }
}

/** Fills a new file and keeps it when `fill` succeeds. */
export function writeNewFile(target: string, encoding: Encoding, fill: (file: Sink) => void): void {
  const file = new NewFile(target, encoding);
  try {
    fill(file);
    file.keep();
  } finally {
    file.discard();
  }
}

/** The same for bytes in memory. */
export function collect(encoding: Encoding, fill: (sink: Sink) => void): Uint8Array {
  const parts: Uint8Array[] = [];
  const take = (bytes: Uint8Array) => void parts.push(bytes.slice());
  const encoder = encoding === 'PEM' ? new PemEncoder(take) : undefined;
  fill(encoder ?? { write: take });
  encoder?.end();
  return new Uint8Array(Buffer.concat(parts));
}
