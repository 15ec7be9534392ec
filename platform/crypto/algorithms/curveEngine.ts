import { toLittleEndian } from '../bytes';
import type { CurveNumbers } from './curves';
import { loadWasm } from './loadWasm';

type Place =
  | 'P'
  | 'Q'
  | 'A'
  | 'B'
  | 'BASE_X'
  | 'BASE_Y'
  | 'R_SQUARE_P'
  | 'R_SQUARE_Q'
  | 'KEY'
  | 'NONCE'
  | 'DIGEST'
  | 'SIGNATURE_R'
  | 'SIGNATURE_S'
  | 'X'
  | 'Y';

interface CurveExports extends Readonly<Record<Place, WebAssembly.Global>> {
  readonly memory: WebAssembly.Memory;
  configure(size: number, limbs: number, fold: bigint, cofactor: number): void;
  isPrivateKey(): number;
  isPublicKey(): number;
  publicKey(): number;
  sign(): number;
  verify(isEcdsa: boolean): number;
  agree(): number;
  wipe(): void;
}

/** Bytes reserved for each number in the module's memory. */
const PLACE_LENGTH = 80;

const LIMB_BITS = 29;
/**
 * For Montgomery reduction, R = 2^(limbs * LIMB_BITS) must be longer than the prime by this many bits, so that sums of a few
 * numbers stay below R.
 */
const SPARE_BITS = 8;
const MAX_FOLD = 1n << 21n;

/** Computes on one elliptic curve, in WebAssembly. Numbers are little-endian and as long as the curve's prime p. */
export class CurveEngine {
  readonly #exports: CurveExports;
  readonly #size: number;

  constructor(numbers: CurveNumbers) {
    const { p, q, a, b, x, y, cofactor } = numbers;
    const bits = p.toString(2).length;
    this.#size = Math.ceil(bits / 8);
    this.#exports = loadWasm<CurveExports>('curve');
    // Primes close to a power of two allow a faster reduction, which is written for 9 and 18 limbs only
    let limbs = bits <= 9 * LIMB_BITS ? 9 : 18;
    let fold = (1n << BigInt(limbs * LIMB_BITS)) % p;
    if (fold > p / 2n) fold -= p;
    if (fold > MAX_FOLD || fold < -MAX_FOLD) {
      fold = 0n;
      limbs = Math.ceil((bits + SPARE_BITS) / LIMB_BITS);
    }
    const rSquare = 1n << BigInt(2 * limbs * LIMB_BITS);
    const places = { P: p, Q: q, A: a, B: b, BASE_X: x, BASE_Y: y };
    for (const [place, value] of Object.entries({
      ...places,
      R_SQUARE_P: rSquare % p,
      R_SQUARE_Q: rSquare % q,
    })) {
      this.#write(place as Place, toLittleEndian(value, PLACE_LENGTH));
    }
    this.#exports.configure(this.#size, limbs, fold, cofactor);
  }

  #place(place: Place): Uint8Array {
    const { memory, [place]: start } = this.#exports;
    return new Uint8Array(memory.buffer, start.value as number, PLACE_LENGTH);
  }

  #write(place: Place, value: Uint8Array): void {
    const bytes = this.#place(place);
    bytes.fill(0);
    bytes.set(value);
  }

  #read(place: Place): Uint8Array {
    return this.#place(place).slice(0, this.#size);
  }

  /** Runs one operation, then clears all secret numbers from the module's memory. */
  #run<T>(places: Partial<Record<Place, Uint8Array>>, work: (exports: CurveExports) => T): T {
    for (const place in places) this.#write(place as Place, places[place as Place]!);
    try {
      return work(this.#exports);
    } finally {
      this.#exports.wipe();
    }
  }

  #readPoint(): Uint8Array {
    const point = new Uint8Array(2 * this.#size);
    point.set(this.#read('X'));
    point.set(this.#read('Y'), this.#size);
    return point;
  }

  #pointPlaces(point: Uint8Array) {
    return { X: point.subarray(0, this.#size), Y: point.subarray(this.#size) };
  }

  /** Whether `key` is a number from 1 to q - 1. */
  isPrivateKey(key: Uint8Array): boolean {
    return this.#run({ KEY: key }, (curve) => curve.isPrivateKey() !== 0);
  }

  /** Whether `point` is on the curve and in the subgroup of the base point. */
  isPublicKey(point: Uint8Array): boolean {
    return this.#run(this.#pointPlaces(point), (curve) => curve.isPublicKey() !== 0);
  }

  publicKeyOf(key: Uint8Array): Uint8Array | undefined {
    return this.#run({ KEY: key }, (curve) => (curve.publicKey() ? this.#readPoint() : undefined));
  }

  /** Returns undefined if `key` is invalid, or if `nonce` is 0, not below q, or yields no signature: try another nonce then. */
  sign(key: Uint8Array, digest: Uint8Array, nonce: Uint8Array): { r: Uint8Array; s: Uint8Array } | undefined {
    return this.#run({ KEY: key, DIGEST: digest, NONCE: nonce }, (curve) =>
      curve.sign() ? { r: this.#read('SIGNATURE_R'), s: this.#read('SIGNATURE_S') } : undefined,
    );
  }

  verify(p: {
    point: Uint8Array;
    digest: Uint8Array;
    r: Uint8Array;
    s: Uint8Array;
    isEcdsa?: boolean;
  }): boolean {
    const places = { ...this.#pointPlaces(p.point), DIGEST: p.digest, SIGNATURE_R: p.r, SIGNATURE_S: p.s };
    return this.#run(places, (curve) => curve.verify(p.isEcdsa ?? false) !== 0);
  }

  /** Returns `point` multiplied by key, factor and cofactor; undefined if the key or the point is invalid. */
  agree(key: Uint8Array, point: Uint8Array, factor: Uint8Array): Uint8Array | undefined {
    return this.#run({ ...this.#pointPlaces(point), KEY: key, NONCE: factor }, (curve) =>
      curve.agree() ? this.#readPoint() : undefined,
    );
  }
}

const engines = new Map<CurveNumbers, CurveEngine>();

export function curveEngine(numbers: CurveNumbers): CurveEngine {
  let engine = engines.get(numbers);
  if (!engine) {
    engine = new CurveEngine(numbers);
    engines.set(numbers, engine);
  }
  return engine;
}
