import { BerError } from '../asn1/ber';

/** Certificates and revocation lists of a store that Windows has written into one file (.sst). */
export interface SerializedStore {
  /** DER of each. */
  readonly certificates: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
}

/** "CERT" behind a version that is always 0. */
const MAGIC = Buffer.from('\0\0\0\0CERT', 'latin1');
const HEADER_LENGTH = 12;

/** Kinds of elements; all others are properties of the certificate that follows them. */
const Element = { end: 0, certificate: 32, revocationList: 33 } as const;

/** Each element is its kind, its encoding and its length, four bytes each with the lowest first, then its contents. */
export function readSerializedStore(bytes: Uint8Array): SerializedStore {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (!file.subarray(0, MAGIC.length).equals(MAGIC)) throw new BerError('Not a serialized store');
  const certificates: Uint8Array[] = [];
  const revocationLists: Uint8Array[] = [];
  for (let at = MAGIC.length; ;) {
    if (at + HEADER_LENGTH > file.length) throw new BerError('The serialized store has no end');
    const kind = file.readUInt32LE(at);
    const start = at + HEADER_LENGTH;
    at = start + file.readUInt32LE(at + 8);
    if (kind === Element.end) return { certificates, revocationLists };
    if (at > file.length) throw new BerError('The serialized store ends inside an element');
    const contents = bytes.subarray(start, at);
    if (kind === Element.certificate) certificates.push(contents);
    if (kind === Element.revocationList) revocationLists.push(contents);
  }
}
