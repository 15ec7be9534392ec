import { appendFileSync } from 'node:fs';

const LEVELS = { error: 1, warning: 2, info: 4, debug: 8, trace: 16, provider: 32 } as const;
export type Level = keyof typeof LEVELS;

let target: { readonly path: string; readonly levels: number } | undefined;

/** Starts the log of this process, or ends it. `levels` are bits of `LEVELS`. */
export function logTo(path: string | undefined, levels = 63): void {
  target = path === undefined ? undefined : { path, levels };
}

/**
 * Writes one line: time, process, level, what was done. Callers name files, certificates and containers, never
 * passwords, keys or contents.
 */
export function log(level: Level, text: string, error?: unknown): void {
  if (!target || !(target.levels & LEVELS[level])) return;
  const reason = error === undefined ? '' : `: ${error instanceof Error ? error.message : String(error)}`;
  const line = `${new Date().toISOString()} ${process.pid} ${level} ${text}${reason}`;
  try {
    appendFileSync(target.path, `${line.replace(/[\r\n]+/g, ' ')}\n`, { mode: 0o600 });
  } catch {
    // A log that cannot be written must not stop the work.
  }
}
