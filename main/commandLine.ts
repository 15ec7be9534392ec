import { extname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Start } from '../platform/shell';

export const URL_SCHEME = 'quorvex';

/** An address that calls the local web API. */
export const isCommandUrl = (word: string): boolean => word.toLowerCase().includes(`${URL_SCHEME}://`);

/** The files of a command line: what stands behind leading switches, when the first of it has an extension. */
export function filesOf({ args, folder }: Start): string[] {
  const words = args
    .slice(args.findIndex((word) => !word.startsWith('-')))
    .filter((word) => !word.startsWith('-'));
  const [first] = words;
  if (!first || isCommandUrl(first) || extname(first).length < 2) return [];
  return words.map((word) => (isFileUrl(word) ? fileURLToPath(word) : resolve(folder, word)));
}

/** Some file managers name the files that they open by addresses. */
const isFileUrl = (word: string): boolean => /^file:\/\/(localhost)?\//i.test(word) && URL.canParse(word);
