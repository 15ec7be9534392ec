import { isAbsolute } from 'node:path';
import { platform } from 'node:os';

/** Returns the path of a `file:` URL from a local call. Escaped characters are not decoded. */
export function localPath(address: string): string {
  const path = address.replace(/^file:\/\//i, '');
  return platform() === 'win32' ? path.replace(/^\/(?=[a-z]:)/i, '') : path;
}

/** False for network paths: opening one would send the user's login to another computer, before the user has allowed anything. */
export const isOnThisComputer = (path: string): boolean => isAbsolute(path) && !/^[\\/]{2}/.test(path);
