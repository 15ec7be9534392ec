import { loadWasm } from './loadWasm';

/**
 * Exports of the hash and cipher modules in wasm/: one fixed memory area for the state of an algorithm and one for data.
 * `Engine` copies the state in and out for each step, so that many hashes and ciphers can use a module in turn. The modules
 * allocate no memory, so there are no memory leaks.
 */
export interface EngineExports {
  readonly memory: WebAssembly.Memory;
  readonly STATE: WebAssembly.Global;
  readonly STATE_LENGTH: WebAssembly.Global;
  readonly DATA: WebAssembly.Global;
  readonly DATA_LENGTH: WebAssembly.Global;
}

/** Calls the functions of one module in wasm/, and clears keys, state and data from its memory afterwards. */
export class Engine<T extends EngineExports> {
  readonly #name: string;
  #parts?: { exports: T; state: Uint8Array; data: Uint8Array };

  constructor(name: string) {
    this.#name = name;
  }

  /** Loads the module at first use, so that processes without cryptography start faster. */
  #open() {
    if (!this.#parts) {
      const exports = loadWasm<T>(this.#name);
      const view = (start: WebAssembly.Global, length: WebAssembly.Global) =>
        new Uint8Array(exports.memory.buffer, start.value as number, length.value as number);
      this.#parts = {
        exports,
        state: view(exports.STATE, exports.STATE_LENGTH),
        data: view(exports.DATA, exports.DATA_LENGTH),
      };
    }
    return this.#parts;
  }

  newState(): Uint8Array {
    return new Uint8Array(this.#open().state.length);
  }

  /**
   * Copies `state` into the module, calls `work`, and copies the changed state back. `work` may write a little input to the
   * start of `data`, and must clear it.
   */
  step<R>(state: Uint8Array, work: (exports: T, data: Uint8Array) => R): R {
    const parts = this.#open();
    parts.state.set(state);
    try {
      return work(parts.exports, parts.data);
    } finally {
      state.set(parts.state);
      parts.state.fill(0);
    }
  }

  /** Calls `work` for `data` in chunks that fit into the module. If `out` is given, it receives the transformed data. */
  stream(
    state: Uint8Array,
    data: Uint8Array,
    work: (exports: T, length: number) => void,
    out?: Uint8Array,
  ): void {
    this.step(state, (exports, area) => {
      for (let at = 0; at < data.length; at += area.length) {
        const piece = data.subarray(at, at + area.length);
        area.set(piece);
        work(exports, piece.length);
        out?.set(area.subarray(0, piece.length), at);
      }
      area.fill(0, 0, Math.min(data.length, area.length));
    });
  }
}
