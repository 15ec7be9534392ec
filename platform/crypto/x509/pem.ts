import { closeSync, fstatSync, openSync, readFileSync } from 'node:fs';
import { BerError, readBer } from '../asn1/ber';

/** Larger than the largest CRLs in use, and much larger than any other file that is read into memory as a whole. */
const MAX_FILE_BYTES = 256 * 1024 * 1024;

export interface PemBlock {
  /** "CERTIFICATE", "X509 CRL" and so on. Empty for DER and for Base64 without marker lines. */
  readonly label: string;
  readonly der: Uint8Array;
}

interface PemText {
  readonly label: string;
  readonly body: string;
}

const BEGIN = '-----BEGIN ';
const END = '-----END ';
const DASHES = '-----';

function decodeBase64(text: string): Uint8Array {
  if (/[^A-Za-z0-9+/=\s]/.test(text)) throw new BerError('Neither DER nor Base64');
  return new Uint8Array(Buffer.from(text, 'base64'));
}

/** RFC 1421 allows header lines ("Proc-Type: ...") before the data, with a blank line after them. */
function decodeBody(body: string): Uint8Array {
  if (!body.includes(':')) return decodeBase64(body);
  const blank = /\r?\n[ \t]*\r?\n/.exec(body);
  if (!blank || /^Proc-Type:[^\r\n]*ENCRYPTED/m.test(body))
    throw new BerError('A PEM block that cannot be read');
  return decodeBase64(body.slice(blank.index));
}

/** Returns all blocks of a PEM text. Other text before and between them is skipped. */
function readPem(text: string): PemText[] {
  const blocks: PemText[] = [];
  for (let at = text.indexOf(BEGIN); at >= 0; at = text.indexOf(BEGIN, at)) {
    const labelEnd = text.indexOf(DASHES, at + BEGIN.length);
    const end = text.indexOf(END, labelEnd + DASHES.length);
    if (labelEnd < 0 || end < 0) throw new BerError('A PEM block without its end');
    const label = text.slice(at + BEGIN.length, labelEnd);
    blocks.push({ label, body: text.slice(labelEnd + DASHES.length, end) });
    at = end;
  }
  return blocks;
}

/** Decodes the text of a PEM file. Some editors save it as UTF-16 or with a byte order mark, which is removed. */
function decodeText(bytes: Uint8Array): string {
  const utf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
    .toString(utf16 ? 'utf16le' : 'latin1')
    .replace(/^(\ufeff|\u00ef\u00bb\u00bf)/, '');
}

/** Removes line ends and zero bytes that some programs write after the value. Throws if other data follows. */
function withoutPadding(der: Uint8Array): Uint8Array {
  const { raw } = readBer(der);
  const rest = der.subarray(raw.length);
  if (rest.some((byte) => byte !== 0 && byte !== 0x0a && byte !== 0x0d)) {
    throw new BerError('There is more data behind the value');
  }
  return raw;
}

/**
 * Returns all objects in a file: DER, PEM with any number of blocks, or bare Base64. Throws `BerError` for anything else,
 * also for a PEM block without its end. Any other damaged block also throws, unless `passOver` is given: it is then called with
 * the label, and the block is skipped.
 */
export function readObjects(bytes: Uint8Array, passOver?: (label: string) => void): PemBlock[] {
  if (bytes.length > MAX_FILE_BYTES) throw new BerError('The file is too large');
  // The first byte tells DER from text: a DER structure begins with 0x30, its Base64 form with "M".
  if (bytes[0] === 0x30) return [{ label: '', der: withoutPadding(bytes) }];
  const text = decodeText(bytes);
  if (!text.includes(BEGIN)) return [{ label: '', der: withoutPadding(decodeBase64(text)) }];
  return readPem(text).flatMap(({ label, body }) => {
    try {
      return [{ label, der: withoutPadding(decodeBody(body)) }];
    } catch (error) {
      if (!passOver) throw error;
      passOver(label);
      return [];
    }
  });
}

/** Other PEM labels that some programs write for the same objects. */
const ALIASES: Readonly<Record<string, readonly string[]>> = {
  CERTIFICATE: ['X509 CERTIFICATE'],
  'X509 CRL': ['CRL'],
  'CERTIFICATE REQUEST': ['NEW CERTIFICATE REQUEST'],
};

/** Returns DER of the first object in a DER, PEM or Base64 file, or of the first one with `label` (such as "X509 CRL"). */
export function toDer(bytes: Uint8Array, label?: string): Uint8Array {
  const labels = label === undefined ? undefined : ['', label, ...(ALIASES[label] ?? [])];
  const found = readObjects(bytes).find((block) => !labels || labels.includes(block.label));
  if (!found) throw new BerError(`The file holds no ${label ?? 'data'}`);
  return found.der;
}

/** Returns PEM with marker lines and a line end after the last one. */
export function toPem(der: Uint8Array, label: string): string {
  const base64 = Buffer.from(der.buffer, der.byteOffset, der.length).toString('base64');
  const lines = base64.match(/.{1,64}/g) ?? [];
  return [`${BEGIN}${label}${DASHES}`, ...lines, `${END}${label}${DASHES}`, ''].join('\n');
}

/** Reads a whole file into memory. Throws if it is too large to contain certificates, CRLs or keys. */
export function readSmallFile(path: string): Uint8Array {
  const file = openSync(path, 'r');
  try {
    const { size } = fstatSync(file);
    if (size > MAX_FILE_BYTES) throw new BerError('The file is too large');
    return new Uint8Array(readFileSync(file));
  } finally {
    closeSync(file);
  }
}
