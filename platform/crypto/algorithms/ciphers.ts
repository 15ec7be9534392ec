import { expectBytes } from '../bytes';
import { Engine } from './engine';
import { sboxNumber, zode28147, type BlockCipherExports, type SboxName } from './zode28147';

export { sboxByOid, sboxOid, type SboxName } from './zode28147';

/** Encrypts or decrypts data in chunks of any length. */
export interface StreamCipher {
  update(data: Uint8Array): Uint8Array;
  /** Clears the key. Returns the rest of the output, which is empty for the ciphers in this file. */
  final(): Uint8Array;
}

export interface MacMaker {
  update(data: Uint8Array): this;
  /** Clears the key, so it can be called only once. */
  digest(): Uint8Array;
}

export type Direction = 'encrypt' | 'decrypt';

/** The block ciphers of R 34.12-2015. */
export type BlockCipher = 'magma' | 'kuznyechik';

export const BLOCK_LENGTH: Record<BlockCipher, number> = { magma: 8, kuznyechik: 16 };

const KEY_LENGTH = 32;

/**
 * The WebAssembly module of each cipher. The numbers are byte offsets in its state: the counter or MAC is stored at `chain`,
 * the number of bytes after which the key changes at `section`.
 */
const CIPHERS: Record<BlockCipher, { engine: Engine<BlockCipherExports>; chain: number; section: number }> = {
  magma: { engine: zode28147, chain: 32, section: 52 },
  kuznyechik: { engine: new Engine<BlockCipherExports>('kuznyechik'), chain: 160, section: 196 },
};
const CHAIN_28147 = CIPHERS.magma.chain;

/** The state of a cipher between calls of `update`. It contains the key. */
class RunningState {
  #bytes: Uint8Array | undefined;

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes;
  }

  get bytes(): Uint8Array {
    if (!this.#bytes) throw new Error('This cipher has been ended');
    return this.#bytes;
  }

  forget(): void {
    this.#bytes?.fill(0);
    this.#bytes = undefined;
  }
}

function streamCipher(
  state: Uint8Array,
  run: (state: Uint8Array, data: Uint8Array, out: Uint8Array) => void,
): StreamCipher {
  const running = new RunningState(state);
  return {
    update(data) {
      const out = new Uint8Array(data.length);
      run(running.bytes, data, out);
      return out;
    },
    final() {
      running.forget();
      return new Uint8Array(0);
    },
  };
}

interface Options28147 {
  key: Uint8Array;
  sbox: SboxName;
}

function state28147(key: Uint8Array, iv: Uint8Array = new Uint8Array(8)): Uint8Array {
  const state = zode28147.newState();
  state.set(expectBytes(key, KEY_LENGTH, 'key'));
  state.set(expectBytes(iv, 8, 'iv'), CHAIN_28147);
  return state;
}

/** 28147-89 in CFB mode. With `keyMeshing`, the key changes every 1024 bytes (RFC 4357, 2.3.2). */
export function cfb28147({
  key,
  iv,
  sbox,
  direction,
  keyMeshing = true,
}: Options28147 & { iv: Uint8Array; direction: Direction; keyMeshing?: boolean }): StreamCipher {
  const decrypting = direction === 'decrypt';
  return streamCipher(state28147(key, iv), (state, data, out) =>
    zode28147.stream(
      state,
      data,
      (wasm, length) => wasm.cfb(length, sboxNumber(sbox), decrypting, keyMeshing),
      out,
    ),
  );
}

/** 28147-89 in ECB mode. The length of `data` must be a multiple of 8 bytes. */
export function ecb28147({
  key,
  sbox,
  direction,
  data,
}: Options28147 & { direction: Direction; data: Uint8Array }): Uint8Array {
  if (data.length % 8 !== 0) throw new TypeError(`data: whole blocks expected, got ${data.length} bytes`);
  const out = new Uint8Array(data.length);
  const state = state28147(key);
  zode28147.stream(
    state,
    data,
    (wasm, length) => wasm.ecb(length, sboxNumber(sbox), direction === 'decrypt'),
    out,
  );
  state.fill(0);
  return out;
}

/** The 4-byte MAC of 28147-89, without key meshing. Used to wrap keys. */
export function imit28147({
  key,
  sbox,
  iv,
  data,
}: Options28147 & { iv?: Uint8Array; data: Uint8Array }): Uint8Array {
  const state = state28147(key, iv);
  // Zeros fill up the last block, and a second block if there is only one: the standard defines this MAC for two or more.
  const blocks = new Uint8Array(Math.max(16, Math.ceil(data.length / 8) * 8));
  blocks.set(data);
  zode28147.stream(state, blocks, (wasm, length) => wasm.imit(length, sboxNumber(sbox)));
  const code = state.slice(CHAIN_28147, CHAIN_28147 + 4);
  blocks.fill(0);
  state.fill(0);
  return code;
}

/** Counter mode in which the key changes after each section. Encryption and decryption are the same operation. */
export function ctrAcpkm({
  cipher,
  key,
  iv,
  sectionSize = 0,
}: {
  cipher: BlockCipher;
  key: Uint8Array;
  /** Half a block: 4 or 8 bytes. */
  iv: Uint8Array;
  /** In bytes, a multiple of the block length. If it is 0, the key never changes. */
  sectionSize?: number;
}): StreamCipher {
  const { engine, chain, section } = CIPHERS[cipher];
  if (!Number.isInteger(sectionSize / BLOCK_LENGTH[cipher]) || sectionSize < 0 || sectionSize > 2 ** 31) {
    throw new RangeError(`sectionSize: whole blocks expected, got ${sectionSize} bytes`);
  }
  const state = engine.newState();
  state.set(expectBytes(key, KEY_LENGTH, 'key'));
  state.set(expectBytes(iv, BLOCK_LENGTH[cipher] / 2, 'iv'), chain);
  new DataView(state.buffer).setUint32(section, sectionSize, true);
  engine.step(state, (wasm) => wasm.start());
  return streamCipher(state, (running, data, out) =>
    engine.stream(running, data, (wasm, length) => wasm.ctr(length), out),
  );
}

/** The MAC (OMAC) of R 34.13-2015, not truncated: 8 or 16 bytes. */
export function createOmac(cipher: BlockCipher, key: Uint8Array): MacMaker {
  const { engine, chain } = CIPHERS[cipher];
  const state = engine.newState();
  state.set(expectBytes(key, KEY_LENGTH, 'key'));
  engine.step(state, (wasm) => wasm.start());
  const running = new RunningState(state);
  return {
    update(data) {
      engine.stream(running.bytes, data, (wasm, length) => wasm.mac(length));
      return this;
    },
    digest() {
      engine.step(running.bytes, (wasm) => wasm.finishMac());
      const code = running.bytes.slice(chain, chain + BLOCK_LENGTH[cipher]);
      running.forget();
      return code;
    },
  };
}

export function omac(cipher: BlockCipher, key: Uint8Array, ...data: readonly Uint8Array[]): Uint8Array {
  const mac = createOmac(cipher, key);
  for (const part of data) mac.update(part);
  return mac.digest();
}
