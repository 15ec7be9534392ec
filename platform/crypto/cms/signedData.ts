import { hashBytes, hashNameByOid } from '../algorithms/hash';
import {
  BerError,
  LARGE_LIST_LIMIT,
  Tag,
  childrenOf,
  constructedContextTag,
  integerOf,
  octetsOf,
  oidOf,
  readBer,
} from '../asn1/ber';
import { der, derHeader, derInteger, derOid, derSequence, derSetOf } from '../asn1/der';
import { concatBytes, equalBytes } from '../bytes';
import {
  ContentError,
  enclosedString,
  readContent,
  readPlain,
  withContent,
  type Content,
  type Encoding,
  type PathOrBytes,
} from './content';
import { encodeInMemory, writeNewFile, type Sink } from './newFile';
import { AttributeOid, attributesOf, readSignerInfo, valuesOf, type SignerInfo } from './signerInfo';
import { openStructure } from './source';
import { StructureReader, type Head } from './structureReader';

const SIGNED_DATA = '1.2.840.113549.1.7.2';
export const DATA = '1.2.840.113549.1.7.1';

/** Far more than any real document has. Limits the time that a hostile file takes to check. */
const MAX_SIGNERS = 1000;

/** A CMS signature. `content` only tells where the signed document is, so that a large one is not kept in memory. */
export interface SignedData {
  readonly version: number;
  /** DER of the AlgorithmIdentifiers. */
  readonly digestAlgorithms: readonly Uint8Array[];
  readonly contentType: string;
  /** Undefined in a detached signature. */
  readonly content: Content | undefined;
  /** DER of the enclosed certificates. */
  readonly certificates: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
  /** The original bytes of the fields with certificates and revocation data, because archive time stamps cover them unchanged. */
  readonly certificateField: Uint8Array;
  readonly revocationField: Uint8Array;
  readonly signers: readonly SignerInfo[];
}

/** Reads a signature in DER, BER, PEM or bare Base64, detected by its first bytes. Throws for anything else. */
export function readSignedData(from: PathOrBytes): SignedData {
  const source = openStructure(from);
  try {
    const reader = new StructureReader(source);
    const outer = reader.expect(0, Tag.sequence);
    const type = reader.expect(outer.start, Tag.oid);
    if (oidOf(readBer(reader.hold(type.at, reader.endOf(type)))) !== SIGNED_DATA) {
      throw new BerError('Файл не является подписью');
    }
    const wrap = reader.expect(reader.endOf(type), constructedContextTag(0));
    const body = reader.expect(wrap.start, Tag.sequence);
    let at = body.start;
    const next = (tag: number) => {
      const head = reader.expect(at, tag);
      at = reader.endOf(head);
      return readBer(reader.hold(head.at, at));
    };
    const version = Number(integerOf(next(Tag.integer)));
    const digestAlgorithms = childrenOf(next(Tag.set)).map(({ raw }) => raw);

    const info = reader.expect(at, Tag.sequence);
    const contentType = reader.expect(info.start, Tag.oid);
    const content: Content = { kind: 'enclosed', in: from, state: source.state, at };
    const found = findContent(reader, info, reader.endOf(contentType));
    at = found.end;

    const none = new Uint8Array();
    const hasNext = (tag: number) => !reader.endsAt(body, at) && reader.head(at).tag === tag;
    const certificateField = hasNext(constructedContextTag(0)) ? next(constructedContextTag(0)).raw : none;
    const revocationField = hasNext(constructedContextTag(1)) ? next(constructedContextTag(1)).raw : none;
    const signers = childrenOf(next(Tag.set), MAX_SIGNERS).map(readSignerInfo);
    reader.leave(outer, reader.leave(wrap, reader.leave(body, at)));
    return {
      version,
      digestAlgorithms,
      contentType: oidOf(readBer(reader.hold(contentType.at, reader.endOf(contentType)))),
      content: found.isThere && !(found.isEmpty && !signers.some(hasSignedNothing)) ? content : undefined,
      certificates: plainEntries(certificateField),
      revocationLists: plainEntries(revocationField),
      certificateField,
      revocationField,
      signers,
    };
  } finally {
    source.close();
  }
}

/** Skips the content, an OCTET STRING under the tag [0]. `end` is the offset after `info`, which contains it. */
function findContent(reader: StructureReader, info: Head, at: number) {
  if (reader.endsAt(info, at)) return { isThere: false, end: reader.endOf(info) };
  const wrap = reader.expect(at, constructedContextTag(0));
  if (reader.endsAt(wrap, wrap.start)) {
    return { isThere: false, end: reader.leave(info, reader.leave(wrap, wrap.start)) };
  }
  const string = enclosedString(reader, info.at);
  const isEmpty = string.length === 0 || (string.length === undefined && reader.endsAt(string, string.start));
  return { isThere: true, isEmpty, end: reader.leave(info, reader.leave(wrap, reader.endOf(string))) };
}

/**
 * Whether the signed `messageDigest` is that of an empty document. If not, a signature with an empty content field counts as
 * detached, because some programs write such a field into detached signatures by mistake.
 */
function hasSignedNothing({ signedAttributes, digestAlgorithm }: SignerInfo): boolean {
  const [attribute] = attributesOf(signedAttributes, AttributeOid.messageDigest);
  const digest = attribute && valuesOf(attribute)[0];
  const hash = hashNameByOid(digestAlgorithm);
  return !!digest && !!hash && equalBytes(octetsOf(digest), hashBytes(hash, new Uint8Array()));
}

/** Returns the certificates or CRLs in a field. Entries of other kinds have a context tag and are skipped. */
const plainEntries = (field: Uint8Array): Uint8Array[] =>
  field.length === 0
    ? []
    : childrenOf(readBer(field), LARGE_LIST_LIMIT)
        .filter(({ tag }) => tag === Tag.sequence)
        .map(({ raw }) => raw);

/**
 * Returns the first bytes of an encoded value: tag, length, and `head`, the start of its contents. The caller writes the
 * remaining `rest` bytes of the contents later.
 */
export const encodeValueStart = (tag: number, head: Uint8Array, rest: number): Uint8Array =>
  concatBytes(derHeader(tag, head.length + rest), head);

/**
 * Returns the bytes before and after new content of `contentLength` bytes. All lengths are computed in advance, so that the file
 * can be written in one pass.
 */
function frameContent(signedData: SignedData, contentLength: number): [Uint8Array, Uint8Array] {
  const octets = encodeValueStart(
    constructedContextTag(0),
    derHeader(Tag.octetString, contentLength),
    contentLength,
  );
  const info = encodeValueStart(
    Tag.sequence,
    concatBytes(derOid(signedData.contentType), octets),
    contentLength,
  );
  return frame(signedData, info, contentLength);
}

function frame(signedData: SignedData, info: Uint8Array, infoRest: number): [Uint8Array, Uint8Array] {
  const { version, digestAlgorithms, certificateField, revocationField, signers } = signedData;
  const tail = concatBytes(certificateField, revocationField, der(Tag.set, ...signers.map(({ raw }) => raw)));
  const rest = infoRest + tail.length;
  const fields = concatBytes(derInteger(version), derSetOf(digestAlgorithms), info);
  const body = encodeValueStart(constructedContextTag(0), encodeValueStart(Tag.sequence, fields, rest), rest);
  return [encodeValueStart(Tag.sequence, concatBytes(derOid(SIGNED_DATA), body), rest), tail];
}

function encodeInto(signedData: SignedData, sink: Sink): void {
  const { content, contentType } = signedData;
  if (!content) {
    for (const part of frame(signedData, derSequence(derOid(contentType)), 0)) sink.write(part);
    return;
  }
  if (content.kind === 'digest') throw new ContentError('Известен только хэш содержимого');
  withContent(content, (source) => {
    if (content.kind !== 'enclosed') {
      const [head, tail] = frameContent(signedData, source.size);
      sink.write(head);
      readPlain(source, (piece) => sink.write(piece));
      sink.write(tail);
      return;
    }
    // Archive time stamps cover the original bytes of this part, so it is copied instead of encoded again.
    const reader = new StructureReader(source);
    const length = reader.endOf(reader.head(content.at)) - content.at;
    const [head, tail] = frame(signedData, new Uint8Array(), length);
    sink.write(head);
    reader.eachByte(content.at, content.at + length, (piece) => sink.write(piece));
    sink.write(tail);
  });
}

/** `target` may be the file that the signature was read from. */
export const writeSignedData = (signedData: SignedData, target: string, encoding: Encoding): void =>
  writeNewFile(target, encoding, (file) => encodeInto(signedData, file));

export const encodeSignedData = (signedData: SignedData, encoding: Encoding): Uint8Array =>
  encodeInMemory(encoding, (sink) => encodeInto(signedData, sink));

/** Writes the content of an attached signature into a file of its own. */
export function writeContent({ content }: SignedData, target: string): void {
  if (!content) throw new ContentError('Подпись не содержит документа');
  writeNewFile(target, 'DER', (file) => readContent(content, (piece) => file.write(piece)));
}
