import { extname, resolve } from 'node:path';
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
  return words.map((word) => resolve(folder, word));
}
