import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const DESKTOP_NAMES = { Documents: 'DOCUMENTS', Downloads: 'DOWNLOAD' };
/** The folder may lie on a network drive that has fallen silent: no dialog waits for that. */
const PATIENCE_MS = 1000;

/** Where the user keeps these; the home folder when there is no such place. */
export async function userFolder(kind: keyof typeof DESKTOP_NAMES): Promise<string> {
  const folder = (await namedByDesktop(DESKTOP_NAMES[kind])) ?? join(homedir(), kind);
  const found = stat(folder).catch(() => undefined);
  return (await Promise.race([found, wait(PATIENCE_MS, undefined, { ref: false })])) ? folder : homedir();
}

/** Linux desktops translate the names of these folders and keep them in a file. */
async function namedByDesktop(name: string): Promise<string | undefined> {
  const settings = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  const text = await readFile(settings, 'utf8').catch(() => '');
  const named = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(text)?.[1];
  return named?.replace(/^\$HOME/, homedir());
}
