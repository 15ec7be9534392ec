/**
 * Importing this module limits how much pdf-lib reads from compressed streams. pdf-lib trusts the sizes in a file: one wrong
 * digit could keep it busy for hours, and a file of a kilobyte could fill the memory.
 */
import {
  PDFArray,
  PDFName,
  type PDFObject,
  PDFObjectParser,
  PDFObjectStreamParser,
  type PDFRawStream,
  type PDFRef,
  PDFXRefStreamParser,
} from '@cantoo/pdf-lib';

/**
 * Throws if a stream is compressed several times. No program does that, and a small file could fill the memory: each
 * decompression can make the data a thousand times as long.
 */
export function expectCompressedOnce({ dict }: PDFRawStream): void {
  const filter = dict.lookup(PDFName.of('Filter'));
  const names = filter instanceof PDFArray ? filter.asArray().map((_, at) => String(filter.lookup(at))) : [];
  if (names.filter((name) => !name.startsWith('/ASCII')).length > 1) throw new Error('Packed several times');
}

for (const parser of [PDFObjectStreamParser, PDFXRefStreamParser]) {
  const create = parser.forStream as (...given: unknown[]) => unknown;
  Object.assign(parser, {
    forStream(stream: PDFRawStream, ...more: unknown[]) {
      expectCompressedOnce(stream);
      return create(stream, ...more);
    },
  });
}

// `parseEntries` would read as many entries as the file claims to have, which could take hours. pdf-lib never uses them.
Object.assign(PDFXRefStreamParser.prototype, { parseEntries: () => [] });

interface StreamParser extends Pick<PDFObjectParser, 'parseObject'> {
  readonly bytes: { offset(): number; readonly length: number };
  isInside?: boolean;
  read?: number;
}

const { parseObject } = PDFObjectParser.prototype as unknown as StreamParser;

/**
 * Limits the total length of the objects in a stream. A hostile file could list the same long array as thousands of objects, and
 * it would be parsed thousands of times.
 */
Object.assign(PDFObjectStreamParser.prototype, {
  parseObject(this: StreamParser, ref: PDFRef): PDFObject {
    if (this.isInside) return parseObject.call(this, ref);
    if ((this.read ?? 0) > 2 * this.bytes.length) throw new Error('Objects that lie in one another');
    const start = this.bytes.offset();
    this.isInside = true;
    try {
      return parseObject.call(this, ref);
    } finally {
      this.isInside = false;
      this.read = (this.read ?? 0) + this.bytes.offset() - start;
    }
  },
});
