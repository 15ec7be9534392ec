/**
 * Splits a distinguished name (RFC 4514) into its parts, the entry's own part first. Users may type spaces around "," and "=".
 */
function partsOf(dn: string): string[] {
  const parts = dn.match(/(?:\\.|[^\\,])+/gs) ?? [];
  return parts.map((part) => unescaped(part.trim().replace(/ *= */, '='))).filter(Boolean);
}

const HEX = /(?:\\[0-9a-f]{2})+/gi;

/** Removes the escapes from a part. Slashes become "\2F", because they separate the parts of a path. */
const unescaped = (part: string): string =>
  part
    .replace(HEX, (bytes) => Buffer.from(bytes.replaceAll('\\', ''), 'hex').toString())
    .replace(/\\(.)/g, '$1')
    .replaceAll('/', '\\2F');

/** Returns the path from the root down, such as "dc=ru/dc=office/ou=Отдел". `isParent` leaves out the entry's own part. */
export const pathFromDn = (dn: string, isParent: boolean): string =>
  partsOf(dn)
    .slice(isParent ? 1 : 0)
    .reverse()
    .join('/');

/** Returns the value of the entry's own part, such as "Анна" for "cn=Анна,ou=Отдел". */
export const ownName = (dn: string): string => (partsOf(dn)[0] ?? '').replace(/^[^=]*=/, '');
