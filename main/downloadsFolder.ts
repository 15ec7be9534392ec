import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Where the user's downloads go; the home folder when there is no such place. */
export function downloadsFolder(): string {
  const folder = namedByDesktop() ?? join(homedir(), 'Downloads');
  return existsSync(folder) ? folder : homedir();
}

/** Linux desktops translate the folder's name and keep it in a file. */
function namedByDesktop(): string | undefined {
  const settings = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  if (!existsSync(settings)) return undefined;
  const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(readFileSync(settings, 'utf8'))?.[1];
  return named?.replace(/^\$HOME/, homedir());
}
