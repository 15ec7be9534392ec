import { loadWasm } from './loadWasm';

/**
 * What each module in wasm/ gives: one place for the running state of an algorithm and one for data. Nothing
 * is allocated there, so nothing can leak; what is at work lives outside and is copied in for each step.
 */
export interface EngineExports {
  readonly memory: WebAssembly.Memory;
  readonly STATE: WebAssembly.Global;
  readonly STATE_LENGTH: WebAssembly.Global;
  readonly DATA: WebAssembly.Global;
  readonly DATA_LENGTH: WebAssembly.Global;
}

/** Runs the steps of one module in wasm/ and leaves no key, state or data behind in its memory. */
export class Engine<T extends EngineExports> {
  readonly #name: string;
  #parts?: { exports: T; state: Uint8Array; data: Uint8Array };

  constructor(name: string) {
    this.#name = name;
  }

  /** Loaded at the first use: a process that signs nothing does not pay for it. */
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

  /** One step that needs no data, or a little that it takes from the start of the data area. */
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

  /** Feeds data of any length through `work`; with `out` the changed data is written there. */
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
