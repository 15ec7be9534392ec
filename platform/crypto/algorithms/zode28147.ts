import { Engine, type EngineExports } from './engine';

/** Exports of the modules for Magma and Kuznyechik, the block ciphers of R 34.12-2015. */
export interface BlockCipherExports extends EngineExports {
  /** Prepares a state into which the caller has copied the key and, for `ctr`, the IV. */
  start(): void;
  ctr(length: number): void;
  mac(length: number): void;
  finishMac(): void;
}

/** The functions with a `substitution` (the number of an S-box) compute 28147-89, the inherited ones Magma. */
interface Exports28147 extends BlockCipherExports {
  ecb(length: number, substitution: number, decrypting: boolean): void;
  cfb(length: number, substitution: number, decrypting: boolean, meshing: boolean): void;
  imit(length: number, substitution: number): void;
}

export const zode28147 = new Engine<Exports28147>('zode28147');

/** S-boxes and their OIDs, in the order of their numbers in the module. */
const SBOXES = [
  ['Z', '1.2.643.7.1.2.5.1.1'],
  ['A', '1.2.643.2.2.31.1'],
  ['B', '1.2.643.2.2.31.2'],
  ['C', '1.2.643.2.2.31.3'],
  ['D', '1.2.643.2.2.31.4'],
  ['test', '1.2.643.2.2.31.0'],
  ['hash', '1.2.643.2.2.30.1'],
  ['hashTest', '1.2.643.2.2.30.0'],
] as const;

/** Z is the current S-box. RFC 4357 defines the others: A to D, one for tests, and two for the hash R 34.11-94. */
export type SboxName = (typeof SBOXES)[number][0];

export const sboxNumber = (name: SboxName): number => SBOXES.findIndex(([known]) => known === name);

export const sboxOid = (name: SboxName): string => SBOXES[sboxNumber(name)]![1];

export const sboxByOid = (oid: string): SboxName | undefined =>
  SBOXES.find(([, known]) => known === oid)?.[0];
