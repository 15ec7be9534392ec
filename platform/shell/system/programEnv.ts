import { spawnSync } from 'node:child_process';

let found: NodeJS.ProcessEnv | undefined;

/**
 * The environment for the programs that show windows and dialogs. Where the system's locale is missing or knows only
 * Latin letters, they would lose the names of files.
 */
export function programEnv(): NodeJS.ProcessEnv {
  found ??= knowsAllLetters() ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' };
  return found;
}

function knowsAllLetters(): boolean {
  if (process.platform !== 'linux') return true;
  return spawnSync('locale', ['charmap'], { encoding: 'utf8' }).stdout?.trim() === 'UTF-8';
}
