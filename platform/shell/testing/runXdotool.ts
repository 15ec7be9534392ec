import { execFileSync } from 'node:child_process';

/** Runs an xdotool command, which acts like a user with mouse and keyboard. Returns its output. */
export const runXdotool = (...words: (string | number)[]): string =>
  execFileSync('xdotool', words.map(String), { encoding: 'utf8', stdio: 'pipe' }).trim();
