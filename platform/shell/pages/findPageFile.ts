import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import type { Resource } from '../types';

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/**
 * Reads the file that `path`, the path of a URL, names in the page folder. Returns undefined for
 * missing files and files outside the folder.
 */
export async function findPageFile(pageFolder: string, path: string): Promise<Resource | undefined> {
  const folder = resolve(pageFolder);
  let file: string;
  try {
    file = resolve(join(folder, decodeURIComponent(path)));
  } catch {
    return undefined;
  }
  if (!file.startsWith(folder + sep)) return undefined;
  try {
    return {
      type: TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream',
      body: await readFile(file),
    };
  } catch {
    return undefined;
  }
}
