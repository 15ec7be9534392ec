import { detect } from 'chardet';
import { ParseOption, XmlDocument } from 'libxml2-wasm';

/** Documents are untrusted, so the parser must not fetch anything. */
const SAFE =
  ParseOption.XML_PARSE_NONET | ParseOption.XML_PARSE_NO_XXE | ParseOption.XML_PARSE_NO_SYS_CATALOG;

/** The parser needs up to twenty times as much memory. The process never releases it, as WebAssembly memory cannot shrink. */
const MAX_XML_BYTES = 64 * 1024 * 1024;

const DECLARATION = /^\s*<\?xml\s[^>]*?\?>/;

export class XmlEncodingError extends Error {
  override name = 'XmlEncodingError';
}

const startsWith = (bytes: Uint8Array, ...start: readonly number[]): boolean =>
  start.every((byte, i) => bytes[i] === byte);

/** Returns the encoding from the byte order mark or the XML declaration, else UTF-8. */
function namedEncoding(bytes: Uint8Array): string {
  if (startsWith(bytes, 0xff, 0xfe) || startsWith(bytes, 0x3c, 0)) return 'utf-16le';
  if (startsWith(bytes, 0xfe, 0xff) || startsWith(bytes, 0, 0x3c)) return 'utf-16be';
  if (startsWith(bytes, 0xef, 0xbb, 0xbf)) return 'utf-8';
  const beginning = Buffer.from(bytes.subarray(0, bytes.indexOf(0x3e) + 1)).toString('latin1');
  const [declaration = ''] = DECLARATION.exec(beginning) ?? [];
  const name = /\sencoding\s*=\s*["']([\w.:-]+)["']/.exec(declaration)?.[1] ?? 'utf-8';
  // Some programs declare "utf-16" but save as UTF-8. In real UTF-16, this code could not have read the declaration.
  return /^utf-?16/i.test(name) ? 'utf-8' : name;
}

/** Decodes an XML file. The encoding is guessed only if the bytes are invalid in the declared encoding. */
export function transcodingXml(bytes: Uint8Array): string {
  if (bytes.length > MAX_XML_BYTES) throw new Error('Документ XML слишком велик');
  for (const name of [() => namedEncoding(bytes), () => detect(bytes)]) {
    try {
      return new TextDecoder(name() ?? '', { fatal: true }).decode(bytes);
    } catch (error) {
      // `TextDecoder` does not know the declared encoding. Do not guess another: programs that know it could read a different
      // text. In UTF-7, for example, a comment can end earlier.
      if (error instanceof RangeError) break;
    }
  }
  throw new XmlEncodingError('Не удалось определить кодировку документа XML');
}

/**
 * Matches elements at a depth of 257, which are rejected: libxml2 processes nested elements recursively, and after a stack
 * overflow it fails for all later documents.
 */
const TOO_DEEP = '/*'.repeat(257);

/**
 * Parses XML and frees the document after `use`, which must not return nodes. Rejects documents with a DOCTYPE, because it
 * can change the content, refer to files and URLs, and define endless entities.
 */
export function loadXml<T>(text: string, use: (document: XmlDocument) => T): T {
  // Without a DOCTYPE, no entities can expand a small file, so the size limits of the parser are not needed.
  const limits = text.includes('<!DOCTYPE') ? 0 : ParseOption.XML_PARSE_HUGE;
  // The XML declaration is removed, because it names the encoding of the original bytes, not of this string.
  const document = XmlDocument.fromString(text.replace(DECLARATION, ''), { option: SAFE | limits });
  try {
    if (document.dtd) throw new Error('Документы с описанием типа (DOCTYPE) не принимаются');
    if (document.get(TOO_DEEP)) throw new Error('В документе слишком много вложенных элементов');
    return use(document);
  } finally {
    document.dispose();
  }
}
