import { ParseOption, XmlDocument } from 'libxml2-wasm';

const OPTIONS = ParseOption.XML_PARSE_NO_XXE | ParseOption.XML_PARSE_NONET | ParseOption.XML_PARSE_NOCDATA;

/**
 * Parses a document from outside and hands it to `read`; it is gone afterwards. A document type definition is refused:
 * it could name files, addresses and entities without end.
 */
export function withXml<T>(text: string, read: (document: XmlDocument) => T): T {
  // The text is decoded already, whatever its declaration says.
  const document = XmlDocument.fromString(text, { encoding: 'utf-8', option: OPTIONS });
  try {
    if (document.dtd) throw new Error('XML с определением типа документа (DTD) не принимается');
    return read(document);
  } finally {
    document.dispose();
  }
}

const DECLARATION = /^<\?xml[^>]*\sencoding\s*=\s*["']([A-Za-z][\w.-]*)["']/;

/** The text of a file: a byte-order mark counts first, then the declaration. Fails where the bytes do not fit. */
export function decodeXml(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const utf16 =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff && 'utf-16be';
  const declared = DECLARATION.exec(Buffer.from(bytes.subarray(0, 200)).toString('latin1'))?.[1];
  return new TextDecoder(utf16 || declared || 'utf-8', { fatal: true }).decode(bytes);
}
