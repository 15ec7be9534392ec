import { isIPv4, isIPv6 } from 'node:net';
import { Tag, childrenOf, contextTag, constructedContextTag, readWhole, type BerValue } from '../asn1/ber';
import { der } from '../asn1/der';
import { toHex } from '../bytes';
import { encodeName, nameText, parseNameText, type NameAttribute } from './names';

export type GeneralName =
  | { readonly kind: 'email' | 'dns' | 'uri'; readonly text: string }
  | { readonly kind: 'directory'; readonly name: Uint8Array }
  /** 4 or 16 bytes. In name constraints, a mask of the same length follows. */
  | { readonly kind: 'ip'; readonly address: Uint8Array }
  | { readonly kind: 'other'; readonly raw: Uint8Array };

const TAGS = { email: contextTag(1), dns: contextTag(2), uri: contextTag(6) } as const;
type TextKind = keyof typeof TAGS;
const TEXT_KINDS = new Map(Object.entries(TAGS).map(([kind, tag]) => [tag as number, kind as TextKind]));

export function readGeneralName(value: BerValue): GeneralName {
  const kind = TEXT_KINDS.get(value.tag);
  if (kind) return { kind, text: Buffer.from(value.body).toString('latin1') };
  if (value.tag === constructedContextTag(4))
    return { kind: 'directory', name: readWhole(value.body, Tag.sequence).raw };
  if (value.tag === contextTag(7)) return { kind: 'ip', address: value.body };
  return { kind: 'other', raw: value.raw };
}

/** Reads the elements of a GeneralNames value, whatever its own tag is. */
export const readGeneralNames = (value: BerValue): GeneralName[] => childrenOf(value).map(readGeneralName);

export function encodeGeneralName(name: GeneralName): Uint8Array {
  switch (name.kind) {
    case 'directory':
      return der(constructedContextTag(4), name.name);
    case 'ip':
      return der(contextTag(7), name.address);
    case 'other':
      return name.raw;
    default:
      return der(TAGS[name.kind], Buffer.from(name.text, 'latin1'));
  }
}

function ipText(address: Uint8Array): string {
  if (address.length === 4) return address.join('.');
  return (toHex(address).match(/.{4}/g) ?? []).join(':');
}

export function generalNameText(name: GeneralName): string {
  switch (name.kind) {
    case 'directory':
      return nameText(name.name).replaceAll('\r\n', ', ');
    case 'ip':
      return ipText(name.address);
    case 'other':
      return `#${toHex(name.raw)}`;
    default:
      return name.text;
  }
}

function ipBytes(text: string): Uint8Array {
  if (isIPv4(text)) return Uint8Array.from(text.split('.').map(Number));
  // `URL` normalizes all spellings of an IPv6 address to groups of hexadecimal digits with at most one "::".
  const [head = '', tail] = new URL(`http://[${text}]`).hostname.slice(1, -1).split('::');
  const groups = (part: string | undefined): number[] =>
    part ? part.split(':').map((group) => parseInt(group, 16)) : [];
  const [first, last] = [groups(head), groups(tail)];
  const all = [...first, ...Array<number>(8 - first.length - last.length).fill(0), ...last];
  return Uint8Array.from(all.flatMap((group) => [group >> 8, group & 0xff]));
}

const PREFIX = /^(email|dns|uri|ip)\s*:\s*(?!\/\/)/i;

/** Parses one alternative name as typed by a user. Undefined if its kind (e-mail, host name, URL, IP) cannot be recognized. */
function parseGeneralName(entry: string): GeneralName | undefined {
  const prefix = PREFIX.exec(entry);
  const text = entry.slice(prefix?.[0].length ?? 0);
  if (text === '' || /[^\x21-\x7e]/.test(text)) return undefined;
  if (isIPv4(text) || (isIPv6(text) && !text.includes('%'))) return { kind: 'ip', address: ipBytes(text) };
  const kind = prefix?.[1]!.toLowerCase();
  if (kind && kind !== 'ip') return { kind: kind as TextKind, text };
  if (/^[a-z][a-z0-9+.-]*:\/\/./i.test(text)) return { kind: 'uri', text };
  if (/^[^@]+@[^@]+$/.test(text)) return { kind: 'email', text };
  if (/^(\*\.)?([a-z0-9_-]+\.)+[a-z0-9-]+$/i.test(text)) return { kind: 'dns', text };
  return undefined;
}

function directoryAttributes(text: string): readonly NameAttribute[] {
  try {
    return parseNameText(text);
  } catch {
    return [{ type: '2.5.4.3', value: text }];
  }
}

/**
 * Parses the text field "alternative name": e-mail addresses, host names, URLs and IP addresses separated by commas or
 * semicolons, with or without "email:", "DNS:", "URI:", "IP:" before them. Any other text becomes a directory name as a whole.
 */
export function parseGeneralNames(text: string): GeneralName[] {
  const names = text
    .split(/[,;]/)
    .map((entry) => entry.trim())
    .filter((entry) => entry !== '')
    .map(parseGeneralName);
  if (names.length > 0 && names.every((name) => name !== undefined)) return names;
  return [{ kind: 'directory', name: encodeName(directoryAttributes(text.trim())) }];
}
