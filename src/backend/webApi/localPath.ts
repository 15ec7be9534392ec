import { isAbsolute } from 'node:path';
import { platform } from 'node:os';

/** The path that a file address of a local call names. Nothing in it is decoded. */
export function localPath(address: string): string {
  const path = address.replace(/^file:\/\//i, '');
  return platform() === 'win32' ? path.replace(/^\/(?=[a-z]:)/i, '') : path;
}

/** Folders of other computers would be told the user's login before he has agreed to anything. */
export const isOnThisComputer = (path: string): boolean => isAbsolute(path) && !/^[\\/]{2}/.test(path);
