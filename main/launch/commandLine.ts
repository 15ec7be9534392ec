import { stat } from 'node:fs/promises';
import { extname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Start } from '../../platform/shell';

export const URL_SCHEME = 'quorvex';

/** An address that calls the local web API. */
export const isCommandUrl = (word: string): boolean => word.toLowerCase().includes(`${URL_SCHEME}://`);

/** The files of a command line: what stands behind leading switches, when the first of it has an extension or is there. */
export async function filesOf({ args, folder }: Start): Promise<string[]> {
  const words = args
    .slice(args.findIndex((word) => !word.startsWith('-')))
    .filter((word) => !word.startsWith('-'));
  const [first] = words;
  if (!first || isCommandUrl(first)) return [];
  const pathOf = (word: string): string => (isFileUrl(word) ? pathAt(word) : resolve(folder, word));
  // Folders seldom have one, and file managers name them first.
  if (extname(first).length < 2 && !(await isThere(pathOf(first)))) return [];
  return words.map(pathOf);
}

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Some file managers name the files that they open by addresses. */
const isFileUrl = (word: string): boolean => /^file:\/\/(localhost)?\//i.test(word) && URL.canParse(word);

/**
 * Names from old archives may be written in another encoding. They keep signs that nobody can read: the files are then named as such
 * where they are opened, and the others are opened.
 */
function pathAt(address: string): string {
  try {
    return fileURLToPath(address);
  } catch {
    const read = (bytes: string) => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString();
    return new URL(address).pathname.replace(/(%[\da-f]{2})+/gi, (bytes) =>
      read(bytes).replaceAll('/', '\ufffd'),
    );
  }
}
