/*
 * Builds the two Zode hash families on one class that keeps the state of a hash outside the
 * WebAssembly module. `update` and `digest` lend this state to the shared engine for one call, so
 * hashers can be used in any mixture. A `Steps` object tells the class which functions to call and
 * where the digest lies. After `digest` the state is gone, and further calls throw.
 */
import { Engine, type EngineExports } from './engine';
import type { Hasher } from './hash';
import { streebog } from './streebog';
import { sboxNumber } from './zode28147';

interface Steps<T> {
  readonly update: (wasm: T, length: number) => void;
  readonly finish: (wasm: T) => void;
  /** Byte range of the digest in the final state. */
  readonly digest: readonly [start: number, end: number];
}

class WasmHasher<T extends EngineExports> implements Hasher {
  readonly #engine: Engine<T>;
  readonly #steps: Steps<T>;
  #state: Uint8Array | undefined;

  constructor(engine: Engine<T>, state: Uint8Array, steps: Steps<T>) {
    this.#engine = engine;
    this.#state = state;
    this.#steps = steps;
  }

  #running(): Uint8Array {
    if (!this.#state) throw new Error('This hasher has given its digest already');
    return this.#state;
  }

  update(data: Uint8Array): this {
    this.#engine.stream(this.#running(), data, this.#steps.update);
    return this;
  }

  digest(): Uint8Array {
    const state = this.#running();
    this.#engine.step(state, this.#steps.finish);
    // Dropped before the digest is cut out, so a later call fails in `#running`. The state may be
    // cleared only after `slice`, which copies the digest.
    this.#state = undefined;
    const digest = state.slice(...this.#steps.digest);
    state.fill(0);
    return digest;
  }
}

/** R 34.11-2012 with a digest of 32 or 64 bytes. */
export function createStreebog(length: number): Hasher {
  // A digest of 32 bytes is the upper half of the 64-byte result, bytes 32 to 64; one of 64 bytes
  // is the whole, 0 to 64.
  const state = streebog.newState();
  streebog.step(state, (wasm) => wasm.start(length));
  return new WasmHasher(streebog, state, {
    update: (wasm, bytes) => wasm.update(bytes),
    finish: (wasm) => wasm.finish(),
    digest: [64 - length, 64],
  });
}

interface Exports94 extends EngineExports {
  update(length: number, substitution: number): void;
  finish(substitution: number): void;
}

const zode94 = new Engine<Exports94>('zode94');

/** R 34.11-94. Only the examples in the standard use `hashTest`. */
export function createHasher94(sbox: 'hash' | 'hashTest' = 'hash'): Hasher {
  const substitution = sboxNumber(sbox);
  // There is no start function here: hashing begins with the state of zeros from `newState`.
  return new WasmHasher(zode94, zode94.newState(), {
    update: (wasm, bytes) => wasm.update(bytes, substitution),
    finish: (wasm) => wasm.finish(substitution),
    digest: [32, 64],
  });
}
