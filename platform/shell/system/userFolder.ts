import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const DESKTOP_NAMES = { Documents: 'DOCUMENTS', Downloads: 'DOWNLOAD' };
const PATIENCE_MS = 1000;

/** Also returns false if a network drive does not respond within a second, so that no dialog waits for it. */
export function isFolderThere(path: string): Promise<boolean> {
  const found = stat(path).then(
    (one) => one.isDirectory(),
    () => false,
  );
  return Promise.race([found, wait(PATIENCE_MS, false, { ref: false })]);
}

/** Returns the user's folder for documents or downloads, or the home folder if there is none. */
export async function userFolder(kind: keyof typeof DESKTOP_NAMES): Promise<string> {
  const folder = (await namedByDesktop(DESKTOP_NAMES[kind])) ?? join(homedir(), kind);
  return (await isFolderThere(folder)) ? folder : homedir();
}

/** Linux desktops translate the names of these folders and keep them in a file. */
async function namedByDesktop(name: string): Promise<string | undefined> {
  const settings = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  const text = await readFile(settings, 'utf8').catch(() => '');
  const named = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(text)?.[1];
  return named?.replace(/^\$HOME/, homedir());
}
