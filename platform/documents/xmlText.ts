import { detect } from 'chardet';
import { ParseOption, XmlDocument } from 'libxml2-wasm';

/** Documents from outside: nothing is fetched. */
const SAFE =
  ParseOption.XML_PARSE_NONET | ParseOption.XML_PARSE_NO_XXE | ParseOption.XML_PARSE_NO_SYS_CATALOG;

/** The parser needs up to twenty times as much memory, and the process never gets it back. */
const MAX_XML_BYTES = 64 * 1024 * 1024;

const DECLARATION = /^\s*<\?xml\s[^>]*?\?>/;

export class XmlEncodingError extends Error {
  override name = 'XmlEncodingError';
}

const startsWith = (bytes: Uint8Array, ...start: readonly number[]): boolean =>
  start.every((byte, i) => bytes[i] === byte);

/** What the document itself says: its mark, its declaration, else the encoding that holds without one. */
function namedEncoding(bytes: Uint8Array): string {
  if (startsWith(bytes, 0xff, 0xfe) || startsWith(bytes, 0x3c, 0)) return 'utf-16le';
  if (startsWith(bytes, 0xfe, 0xff) || startsWith(bytes, 0, 0x3c)) return 'utf-16be';
  if (startsWith(bytes, 0xef, 0xbb, 0xbf)) return 'utf-8';
  const beginning = Buffer.from(bytes.subarray(0, bytes.indexOf(0x3e) + 1)).toString('latin1');
  const [declaration = ''] = DECLARATION.exec(beginning) ?? [];
  const name = /\sencoding\s*=\s*["']([\w.:-]+)["']/.exec(declaration)?.[1] ?? 'utf-8';
  // Some programs leave "utf-16" there and save as UTF-8: in real UTF-16 it could not have been read here.
  return /^utf-?16/i.test(name) ? 'utf-8' : name;
}

/**
 * The text of an XML file in any encoding. Every byte must make sense in the encoding that the file names; only when
 * it does not is the encoding guessed.
 */
export function transcodingXml(bytes: Uint8Array): string {
  if (bytes.length > MAX_XML_BYTES) throw new Error('Документ XML слишком велик');
  for (const name of [() => namedEncoding(bytes), () => detect(bytes)]) {
    try {
      return new TextDecoder(name() ?? '', { fatal: true }).decode(bytes);
    } catch (error) {
      // Unknown here, but others may know it and read another text: in UTF-7 a comment can end earlier.
      if (error instanceof RangeError) break;
    }
  }
  throw new XmlEncodingError('Не удалось определить кодировку документа XML');
}

/** The library follows nested elements on its stack, and is lost for all later documents once that has overflown. */
const TOO_DEEP = '/*'.repeat(257);

/**
 * Parses a text and lets go of the document afterwards; its nodes must not leave `use`. A document type is refused: it
 * can change what the text means, and name files, addresses and entities without end.
 */
export function loadXml<T>(text: string, use: (document: XmlDocument) => T): T {
  // Without a document type there are no entities, and so nothing that a small file could blow up.
  const limits = text.includes('<!DOCTYPE') ? 0 : ParseOption.XML_PARSE_HUGE;
  // The declaration speaks of the bytes from which the text was made.
  const document = XmlDocument.fromString(text.replace(DECLARATION, ''), { option: SAFE | limits });
  try {
    if (document.dtd) throw new Error('Документы с описанием типа (DOCTYPE) не принимаются');
    if (document.get(TOO_DEEP)) throw new Error('В документе слишком много вложенных элементов');
    return use(document);
  } finally {
    document.dispose();
  }
}
