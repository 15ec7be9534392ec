import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { run } from '../run';
import type { AppNames, System } from '../System';
import helper from './helper.js?raw';

const OPENING_LIMIT_MS = 3000;

/** Reads the helper script from the first line of input. As an argument, the whole script would appear in the output of `ps`. */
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
      // Deletes the file, or else the next start would take the scheme for registered.
      await rm(file);
      throw error;
    }
  },
};

/** Returns the file that registers the program for links of the scheme. It also adds the program to the desktop's menu. */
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
 * Quotes an argument as in the Desktop Entry Specification, "The Exec key". Plain words get no
 * quotes, because xdg-open does not understand a quoted program.
 */
function quote(word: string): string {
  if (/^[\w@+=:,./-]+$/.test(word)) return word;
  return `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`.replaceAll('\\', '\\\\');
}
