import { common } from '../../platform/crypto';

let log: unknown;

/** Starts the log of the crypto module. Further calls do nothing, and the log stays open until the process ends. */
export function startCryptoLog(path: string): void {
  log ??= common.Logger.start(path);
}
