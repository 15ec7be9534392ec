import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { run } from '../run';
import type { AppNames, System } from '../System';
import helper from './helper.js?raw';

const OPENING_LIMIT_MS = 3000;

/** Takes the script from the first line: as an argument it would fill the list of processes. */
const START = [
  'const { Gio } = imports.gi;',
  'const input = new Gio.DataInputStream({ base_stream: new Gio.UnixInputStream({ fd: 0 }) });',
  'eval(JSON.parse(imports.byteArray.toString(input.read_line(null)[0])));',
].join(' ');

export const linux: System = {
  helper: {
    program: 'gjs',
    args: ['-c', START],
    firstLine: JSON.stringify(helper),
    hint: 'install gjs and gir1.2-gtk-3.0',
  },
  open: (what) => run('xdg-open', [what], { limitMs: OPENING_LIMIT_MS }),

  async registerUrlScheme(scheme, command, app) {
    const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');
    const name = `${app.appId}.desktop`;
    const entry = desktopEntry(scheme, command, app);
    const file = join(folder, name);
    if ((await readFile(file, 'utf8').catch(() => '')) === entry) return;
    await mkdir(folder, { recursive: true });
    await writeFile(file, entry);
    try {
      await run('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`]);
    } catch (error) {
      // The next start would take it for done.
      await rm(file);
      throw error;
    }
  },
};

/** Also puts the program, with its icon, among those that the system lists. */
function desktopEntry(
  scheme: string,
  command: readonly string[],
  { appId, appName, icon }: AppNames,
): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${appName}`,
    `Exec=${command.map(quote).join(' ')} %U`,
    `Icon=${icon}`,
    `StartupWMClass=${appId}`,
    `MimeType=x-scheme-handler/${scheme};`,
    'Categories=Office;',
    '',
  ].join('\n');
}

/**
 * Desktop Entry Specification, "The Exec key": quoted as for a shell, "%" doubled, and escaped once more. Plain
 * words stay plain: xdg-open does not take quotes around the program.
 */
function quote(word: string): string {
  if (/^[\w@+=:,./-]+$/.test(word)) return word;
  return `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`.replaceAll('\\', '\\\\');
}
