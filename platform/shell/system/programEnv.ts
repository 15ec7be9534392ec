import { spawnSync } from 'node:child_process';

let found: NodeJS.ProcessEnv | undefined;

/**
 * Environment variables for the browser and the helper. Without a UTF-8 locale, they could not handle
 * file names with Russian letters.
 */
export function programEnv(): NodeJS.ProcessEnv {
  found ??= knowsAllLetters() ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' };
  return found;
}

function knowsAllLetters(): boolean {
  if (process.platform !== 'linux') return true;
  return spawnSync('locale', ['charmap'], { encoding: 'utf8' }).stdout?.trim() === 'UTF-8';
}
