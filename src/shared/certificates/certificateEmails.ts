import type { PkiItem } from '../../types/pkiItem';

interface Part {
  readonly tag: number;
  readonly value: Uint8Array;
}

/** Splits a constructed DER value into its elements (X.690, 8.1). */
function partsOf(bytes: Uint8Array): readonly Part[] {
  const parts: Part[] = [];
  for (let at = 0; at + 1 < bytes.length;) {
    const tag = bytes[at]!;
    let length = bytes[at + 1]!;
    at += 2;
    if (length > 0x7f) {
      const end = at + (length & 0x7f);
      for (length = 0; at < end; at += 1) length = length * 256 + (bytes[at] ?? 0);
    }
    parts.push({ tag, value: bytes.subarray(at, at + length) });
    at += length;
  }
  return parts;
}

const [SEQUENCE, OCTETS, EXTENSIONS, EMAIL] = [0x30, 0x04, 0xa3, 0x81];
/** DER encoding of the OID 2.5.29.17. */
const SUBJECT_ALT_NAME = [0x55, 0x1d, 0x11].join();

const inside = (parts: readonly Part[], tag: number): readonly Part[] =>
  partsOf(parts.find((part) => part.tag === tag)?.value ?? new Uint8Array());

/** Returns the e-mail addresses in the subjectAltName extension (RFC 5280, 4.2.1.6). */
function alternativeEmails(x509: string): readonly string[] {
  const text = atob(x509.replace(/-----[^-]*-----|\s/g, ''));
  const certificate = partsOf(Uint8Array.from(text, (sign) => sign.charCodeAt(0)));
  const fields = inside(inside(certificate, SEQUENCE), SEQUENCE);
  const names = inside(inside(fields, EXTENSIONS), SEQUENCE)
    .map(({ value }) => partsOf(value))
    .find(([id]) => id?.value.join() === SUBJECT_ALT_NAME);
  return inside(inside(names ?? [], OCTETS), SEQUENCE)
    .filter(({ tag }) => tag === EMAIL)
    .map(({ value }) => String.fromCharCode(...value));
}

const known = new WeakMap<PkiItem, readonly string[]>();

/**
 * Returns all e-mail addresses of a certificate, without duplicates. The result is cached, because lists need it each time they
 * are rendered.
 */
export function certificateEmails(certificate: PkiItem): readonly string[] {
  const before = known.get(certificate);
  if (before) return before;
  const { subjectName = '', x509 } = certificate;
  const emails = Array.from(subjectName.matchAll(/^E=(.+)$/gm), ([, email]) => email!.trim());
  try {
    if (x509) emails.push(...alternativeEmails(x509));
  } catch (error) {
    console.error('The names of a certificate cannot be read:', error);
  }
  const each = [...new Set(emails)];
  known.set(certificate, each);
  return each;
}
