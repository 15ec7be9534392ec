import { common } from '../../platform/crypto';

let log: unknown;

/** Starts the crypto layer's own log, once in a process; it stays open until the process ends. */
export function startCryptoLog(path: string): void {
  log ??= common.Logger.start(path);
}
