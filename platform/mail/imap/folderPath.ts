import { decode, encode } from 'iconv-lite';
import type { ImapClient } from './connect';

/** RFC 3501, 5.1.3: folder names travel in a UTF-7 of their own, "Счета" as "&BCEERwQ1BEIEMA-". */
const CODEC = 'utf-7-imap';

/** An "&" that begins no text of this kind: some servers list "R&D" as it is. Whole letters fill so many places. */
const BARE = /&(?!(?:[A-Za-z0-9+,]{8})*(?:[A-Za-z0-9+,]{3}|[A-Za-z0-9+,]{6})?-)/;

export const decodeFolderPath = (path: string): string =>
  BARE.test(path) ? path : decode(Buffer.from(path), CODEC);

export const encodeFolderPath = (path: string): string => encode(path, CODEC).toString();

const UTF8 = 'UTF8=ACCEPT';

/** RFC 6855 and RFC 9051: once this is enabled, names travel as UTF-8. */
const speaksUtf8 = ({ enabled, capabilities }: ImapClient): boolean =>
  enabled.has(UTF8) ||
  enabled.has('IMAP4REV2') ||
  (capabilities.has('IMAP4rev2') && !capabilities.has('IMAP4rev1'));

/** The path as this server wants to hear it. */
export const nameFor = (client: ImapClient, path: string): string =>
  speaksUtf8(client) ? decodeFolderPath(path) : path;

/** The path of a folder that the server names in another answer than its list. */
export const pathOf = (client: ImapClient, name: string): string =>
  speaksUtf8(client) ? encodeFolderPath(name) : name;

/** The path of a folder that the server has listed. */
export const listedPath = (client: ImapClient, listed: { path: string; pathAsListed: string }): string => {
  if (speaksUtf8(client)) return encodeFolderPath(listed.path);
  return BARE.test(listed.pathAsListed) ? listed.pathAsListed : encodeFolderPath(listed.path);
};

/** Hands a name to a command of the library, which would write one with a bare "&" otherwise than it was listed. */
export async function withName<T>(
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
