import { decode, encode } from 'iconv-lite';
import type { ImapClient } from './connect';

/** RFC 3501, 5.1.3: servers encode folder names in modified UTF-7, "Счета" as "&BCEERwQ1BEIEMA-". */
const CODEC = 'utf-7-imap';

/**
 * Matches an "&" that begins no encoded text: some servers list "R&D" as it is. Encoded text has 8 characters for three UTF-16
 * units, 6 for two and 3 for one.
 */
const BARE = /&(?!(?:[A-Za-z0-9+,]{8})*(?:[A-Za-z0-9+,]{3}|[A-Za-z0-9+,]{6})?-)/;

export const decodeFolderPath = (path: string): string =>
  BARE.test(path) ? path : decode(Buffer.from(path), CODEC);

export const encodeFolderPath = (path: string): string => encode(path, CODEC).toString();

const UTF8 = 'UTF8=ACCEPT';

/** Whether the server sends and expects folder names in UTF-8, as with the extensions of RFC 6855 and RFC 9051. */
const speaksUtf8 = ({ enabled, capabilities }: ImapClient): boolean =>
  enabled.has(UTF8) ||
  enabled.has('IMAP4REV2') ||
  (capabilities.has('IMAP4rev2') && !capabilities.has('IMAP4rev1'));

/** The name of a folder in the encoding that this server expects. */
export const encodeNameFor = (client: ImapClient, path: string): string =>
  speaksUtf8(client) ? decodeFolderPath(path) : path;

/** Converts a folder name from a response other than LIST to the path that the program uses. */
export const pathOf = (client: ImapClient, name: string): string =>
  speaksUtf8(client) ? encodeFolderPath(name) : name;

/** Converts a folder name from a LIST response to the path that the program uses. */
export const listedPath = (client: ImapClient, listed: { path: string; pathAsListed: string }): string => {
  if (speaksUtf8(client)) return encodeFolderPath(listed.path);
  return BARE.test(listed.pathAsListed) ? listed.pathAsListed : encodeFolderPath(listed.path);
};

/**
 * Runs a library command with a folder name. If the server lists the name with a bare "&", the library must not encode it, or
 * else the server would not find the folder. So UTF-8 is marked as enabled while the command runs.
 */
export async function withFolderName<T>(
  client: ImapClient,
  path: string,
  command: (name: string) => Promise<T>,
): Promise<T> {
  if (speaksUtf8(client) || !BARE.test(path)) return command(decodeFolderPath(path));
  client.enabled.add(UTF8);
  try {
    return await command(path);
  } finally {
    client.enabled.delete(UTF8);
  }
}
