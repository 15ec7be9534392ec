import { appendFileSync } from 'node:fs';

const LEVELS = { error: 1, warning: 2, info: 4, debug: 8, trace: 16, provider: 32 } as const;
export type Level = keyof typeof LEVELS;

let target: { readonly path: string; readonly levels: number } | undefined;

/** Starts logging to a file, or stops it without a `path`. `levels` is a bit mask of `LEVELS`. */
export function logTo(path: string | undefined, levels = 63): void {
  target = path === undefined ? undefined : { path, levels };
}

/**
 * Writes one line: time, process id, level, text. The text may name files, certificates and containers, but must
 * never contain passwords, keys or file contents.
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
