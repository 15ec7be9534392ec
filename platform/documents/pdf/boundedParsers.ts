/**
 * The library believes what a file says of its packed parts: one wrong digit could keep it reading for hours, and a file of
 * a kilobyte could fill the memory. Whoever imports this module sets bounds to that.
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

/** No program packs the objects of a file twice; each time could make them a thousand times as long. */
export function expectPackedOnce({ dict }: PDFRawStream): void {
  const filter = dict.lookup(PDFName.of('Filter'));
  const names = filter instanceof PDFArray ? filter.asArray().map((_, at) => String(filter.lookup(at))) : [];
  if (names.filter((name) => !name.startsWith('/ASCII')).length > 1) throw new Error('Packed several times');
}

for (const parser of [PDFObjectStreamParser, PDFXRefStreamParser]) {
  const create = parser.forStream as (...given: unknown[]) => unknown;
  Object.assign(parser, {
    forStream(stream: PDFRawStream, ...more: unknown[]) {
      expectPackedOnce(stream);
      return create(stream, ...more);
    },
  });
}

// It reads as many places of objects as the file speaks of, and uses none of them.
Object.assign(PDFXRefStreamParser.prototype, { parseEntries: () => [] });

interface StreamParser extends Pick<PDFObjectParser, 'parseObject'> {
  readonly bytes: { offset(): number; readonly length: number };
  isInside?: boolean;
  read?: number;
}

const { parseObject } = PDFObjectParser.prototype as unknown as StreamParser;

/** Thousands of objects could be one and the same long list, or parts of it. */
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
