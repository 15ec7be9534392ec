import { BerError } from '../asn1/ber';

/** The contents of a certificate store that Windows has exported to a single file (.sst). */
export interface SerializedStore {
  /** DER of each certificate. */
  readonly certificates: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
}

/** A version that is always 0 (four bytes), then "CERT". */
const MAGIC = Buffer.from('\0\0\0\0CERT', 'latin1');
const HEADER_LENGTH = 12;

/** Types of elements. An element of any other type is a property of the certificate that follows it. */
const Element = { end: 0, certificate: 32, revocationList: 33 } as const;

/** Each element has a header of type, encoding and length, four bytes each and little-endian. Its contents follow. */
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
