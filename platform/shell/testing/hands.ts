import { execFileSync } from 'node:child_process';

/** Works the mouse, the keys and the window manager as a user does; gives what was found out. */
export const hands = (...words: (string | number)[]): string =>
  execFileSync('xdotool', words.map(String), { encoding: 'utf8', stdio: 'pipe' }).trim();
