import { open, stat } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import type { DesktopShell } from '../../platform/shell';
import { failure, messageOf } from '../../src/backend/failure';
import { SECTION } from '../../src/constants/sections';

/** Extensions of programs, scripts, shortcuts and installers on Windows, Linux and macOS. */
const EXECUTABLE_EXTENSIONS = new Set(
  (
    'exe com bat cmd msi msp mst msu msix appx appinstaller ps1 psm1 vb vbs vbe js jse mjs ws wsc wsf wsh sct hta scr ' +
    'pif cpl msc reg scf lnk url website appref-ms library-ms search-ms settingcontent-ms application gadget diagcab ' +
    'rdp inf jar jnlp chm iso img vhd vhdx ' +
    'sh bash zsh csh run appimage desktop deb rpm flatpakref snap py pyw pl rb ' +
    'command scpt scptd applescript terminal dmg webloc inetloc fileloc'
  ).split(' '),
);
/** On macOS, programs are folders. */
const EXECUTABLE_FOLDER = /\.(app|pkg|mpkg|workflow)$/i;

/** First bytes of programs for Windows, Linux and macOS, and of scripts ("#!"). */
const MAGIC = ['4d5a', '7f454c46', '2321', 'cafebabe', 'cffaedfe', 'cefaedfe', 'feedface', 'feedfacf'];

/**
 * Opens a file or folder with the system's program for it. Programs and scripts are only shown in their folder, because files may
 * come from letters and untrusted archives.
 */
export async function openFile(
  shell: Pick<DesktopShell, 'openPath' | 'revealPath'>,
  path: string,
): Promise<void> {
  try {
    if (!isAbsolute(path)) throw new Error('Нужен полный путь');
    const runs = (await stat(path)).isDirectory() ? EXECUTABLE_FOLDER.test(path) : await isProgram(path);
    await (runs ? shell.revealPath(path) : shell.openPath(path));
  } catch (error) {
    throw failure({
      title: 'Не удалось открыть файл',
      text: `${path}: ${messageOf(error)}`,
      service: SECTION.mail,
      operation: 'Открытие прикреплённого файла',
    });
  }
}

async function isProgram(path: string): Promise<boolean> {
  // Windows ignores dots and spaces at the end of a name.
  const extension = extname(path.replace(/[. ]+$/, '')).slice(1);
  if (EXECUTABLE_EXTENSIONS.has(extension.toLowerCase())) return true;
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0);
    return MAGIC.some((mark) => buffer.toString('hex').startsWith(mark));
  } finally {
    await file.close();
  }
}
