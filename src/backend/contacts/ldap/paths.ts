/** The parts of a distinguished name, the entry's own first: RFC 4514, with a blank here and there as people type it. */
function partsOf(dn: string): string[] {
  const parts = dn.match(/(?:\\.|[^\\,])+/gs) ?? [];
  return parts.map((part) => plain(part.trim().replace(/ *= */, '='))).filter(Boolean);
}

const HEX = /(?:\\[0-9a-f]{2})+/gi;

/** The value as people read it. A slash stays escaped, as paths are divided by slashes. */
const plain = (part: string): string =>
  part
    .replace(HEX, (bytes) => Buffer.from(bytes.replaceAll('\\', ''), 'hex').toString())
    .replace(/\\(.)/g, '$1')
    .replaceAll('/', '\\2F');

/** The way from the root down, "dc=ru/dc=office/ou=Отдел"; with `isParent` without the entry's own part. */
export const pathFromDn = (dn: string, isParent: boolean): string =>
  partsOf(dn)
    .slice(isParent ? 1 : 0)
    .reverse()
    .join('/');

/** The value of the entry's own part: "Анна" of "cn=Анна,ou=Отдел". */
export const ownName = (dn: string): string => (partsOf(dn)[0] ?? '').replace(/^[^=]*=/, '');
