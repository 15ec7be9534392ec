import { throwIfCancelled } from '../threads/cancellation';
import { createHasher, hashNameByOid, type HashName } from '../algorithms/hash';
import { BerError, Tag, constructedContextTag } from '../asn1/ber';
import { joinBytes } from '../bytes';
import { openPlain, openStructure, type Source } from './source';
import { PIECE, StructureReader, type Head } from './structureReader';

export type PathOrBytes = string | Uint8Array;

export type Encoding = 'DER' | 'PEM';

/**
 * The signed document. Plain records, so that they can be sent to worker threads. `enclosed` content is part of a signature file
 * and only read when needed.
 */
export type Content =
  | {
      readonly kind: 'file';
      readonly path: string;
      /** `Source.state`, recorded before the file is hashed, to detect later changes. */
      readonly state?: string;
    }
  | { readonly kind: 'bytes'; readonly bytes: Uint8Array }
  | { readonly kind: 'digest'; readonly algorithm: string; readonly value: Uint8Array }
  | {
      readonly kind: 'enclosed';
      readonly in: PathOrBytes;
      readonly state: string;
      /** Offset of the EncapsulatedContentInfo. */
      readonly at: number;
    };

export class ContentError extends Error {
  override name = 'ContentError';
}

/** Opens the file or bytes with the content. Throws if the file has changed since its `state` was recorded. */
export function withContent<T>(content: Exclude<Content, { kind: 'digest' }>, use: (source: Source) => T): T {
  const source =
    content.kind === 'enclosed'
      ? openStructure(content.in)
      : openPlain(content.kind === 'file' ? content.path : content.bytes);
  try {
    if ('state' in content && content.state !== undefined && content.state !== source.state) {
      throw new ContentError('Файл изменился после чтения');
    }
    return use(source);
  } finally {
    source.close();
  }
}

/**
 * Returns the position of the content in the EncapsulatedContentInfo at `at`. It is the OCTET STRING in
 * SEQUENCE { type, [0] { OCTET STRING } } (RFC 5652, 5.2).
 */
export function enclosedString(reader: StructureReader, at: number): Head {
  const info = reader.expect(at, Tag.sequence);
  const type = reader.expect(info.start, Tag.oid);
  const wrap = reader.expect(reader.endOf(type), constructedContextTag(0));
  const string = reader.head(wrap.start);
  if ((string.tag & ~0x20) !== Tag.octetString) throw new BerError('The content is no octet string');
  return string;
}

/** Calls `use` with large chunks of the content. They share one buffer, so each is valid only until the next call. */
export function readContent(content: Content, use: (piece: Uint8Array) => void): void {
  if (content.kind === 'digest') throw new ContentError('Известен только хэш содержимого');
  const look = (piece: Uint8Array): void => {
    throwIfCancelled();
    use(piece);
  };
  withContent(content, (source) => {
    if (content.kind === 'enclosed') {
      const reader = new StructureReader(source);
      reader.eachPiece(enclosedString(reader, content.at), look);
    } else readPlain(source, look);
  });
}

export function contentBytes(content: Content): Uint8Array {
  const pieces: Uint8Array[] = [];
  readContent(content, (piece) => pieces.push(piece.slice()));
  return joinBytes(pieces);
}

export function readPlain(source: Source, use: (piece: Uint8Array) => void): void {
  // One byte more than the expected size, to detect a file that grows.
  const buffer = new Uint8Array(Math.min(PIECE, source.size + 1));
  for (let at = 0; ;) {
    const length = source.read(at, buffer);
    if (length > 0) use(buffer.subarray(0, length));
    at += length;
    if (length < buffer.length) {
      if (at !== source.size) throw new ContentError('Файл изменяется во время чтения');
      return;
    }
  }
}

/** `look` also gets each chunk of the content, with its offset. */
export function digestContent(
  content: Content,
  hash: HashName,
  look?: (piece: Uint8Array, at: number) => void,
): Uint8Array {
  if (content.kind === 'digest' && hashNameByOid(content.algorithm) === hash) return content.value;
  const hasher = createHasher(hash);
  let at = 0;
  readContent(content, (piece) => {
    hasher.update(piece);
    look?.(piece, at);
    at += piece.length;
  });
  return hasher.digest();
}

/** Records the state of a file, so that a version changed after signing cannot be saved in the signature. */
export function pinContent(content: Content): Content {
  if (content.kind !== 'file' || content.state !== undefined) return content;
  return { ...content, state: withContent(content, ({ state }) => state) };
}
