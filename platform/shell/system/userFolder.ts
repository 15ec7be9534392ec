import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const DESKTOP_NAMES = { Documents: 'DOCUMENTS', Downloads: 'DOWNLOAD' };

/** Where the user keeps these; the home folder when there is no such place. */
export function userFolder(kind: keyof typeof DESKTOP_NAMES): string {
  const folder = namedByDesktop(DESKTOP_NAMES[kind]) ?? join(homedir(), kind);
  return existsSync(folder) ? folder : homedir();
}

/** Linux desktops translate the names of these folders and keep them in a file. */
function namedByDesktop(name: string): string | undefined {
  const settings = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  if (!existsSync(settings)) return undefined;
  const named = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(readFileSync(settings, 'utf8'))?.[1];
  return named?.replace(/^\$HOME/, homedir());
}
