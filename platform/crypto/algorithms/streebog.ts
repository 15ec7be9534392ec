import { Engine, type EngineExports } from './engine';

interface StreebogExports extends EngineExports {
  /** Initialises the state for a digest of 32 or 64 bytes. */
  start(digestLength: number): void;
  update(length: number): void;
  finish(): void;
  stretch(rounds: number, length: number): void;
}

export const streebog = new Engine<StreebogExports>('streebog');
