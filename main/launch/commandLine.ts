import { stat } from 'node:fs/promises';
import { extname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Start } from '../../platform/shell';

export const URL_SCHEME = 'quorvex';

/** Whether an argument contains a command link ("quorvex://COMMAND/SERVICE"). */
export const isCommandUrl = (word: string): boolean => word.toLowerCase().includes(`${URL_SCHEME}://`);

/**
 * Returns the files of a command line: all arguments except switches. Returns none if the first argument is a command link, or
 * has no extension and does not exist.
 */
export async function filesOf({ args, folder }: Start): Promise<string[]> {
  const words = args
    .slice(args.findIndex((word) => !word.startsWith('-')))
    .filter((word) => !word.startsWith('-'));
  const [first] = words;
  if (!first || isCommandUrl(first)) return [];
  const pathOf = (word: string): string => (isFileUrl(word) ? pathOfFileUrl(word) : resolve(folder, word));
  // File managers may pass folders. These rarely have an extension, so a name without an extension counts if it exists.
  if (extname(first).length < 2 && !(await isThere(pathOf(first)))) return [];
  return words.map(pathOf);
}

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Some file managers pass "file://" URLs instead of paths. */
const isFileUrl = (word: string): boolean => /^file:\/\/(localhost)?\//i.test(word) && URL.canParse(word);

/**
 * Converts a "file://" URL to a path. Names from old archives may not be UTF-8: their invalid bytes are replaced instead of
 * throwing an error, so that the other files of the command line still open.
 */
function pathOfFileUrl(address: string): string {
  try {
    return fileURLToPath(address);
  } catch {
    const read = (bytes: string) => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString();
    return new URL(address).pathname.replace(/(%[\da-f]{2})+/gi, (bytes) =>
      read(bytes).replaceAll('/', '\ufffd'),
    );
  }
}
