/*
 * Looks up objects in the original bytes of a PDF and tells whether the copies that pdf-lib holds
 * agree with them. `find` takes the place from the table and reads the object there, either
 * directly or from an unpacked object stream. Parsing the object itself waits until `isSameAs` is
 * called, which compares the printed forms of both copies. Unpacked streams are kept, so that
 * looking up their other objects does not decompress them again.
 */
import {
  decodePDFRawStream,
  PDFContext,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFObjectParser,
  PDFRawStream,
  PDFRef,
} from '@cantoo/pdf-lib';
import { expectCompressedOnce } from './boundedParsers';
import type { DocumentCipher } from './DocumentCipher';
import type { XrefTable } from './xref';
import { bytesOfDecrypted, type PdfText, mapStrings } from './texts';

interface ListedObject {
  /** Whether this object is equal to `taken`, the copy that pdf-lib has read and decrypted. */
  isSameAs(taken: PDFObject): boolean;
}

interface Part {
  readonly number: number;
  /**
   * Runs from the start of the object to the end of the whole stream; the parser stops after one
   * object.
   */
  readonly bytes: Uint8Array;
}

/** Finds the objects of a PDF through its cross-reference table. */
export class XrefObjects {
  private readonly context = PDFContext.create();
  private readonly streams = new Map<number, readonly Part[]>();

  constructor(
    private readonly bytes: Buffer,
    private readonly places: XrefTable['places'],
    private readonly cipher?: DocumentCipher,
  ) {}

  /** Returns undefined if the object is deleted. Throws if the object is not where the table says. */
  find(ref: PDFRef): ListedObject | undefined {
    const { cipher, context } = this;
    const place = this.places.get(ref.objectNumber);
    if (!place) return undefined;
    if ('stream' in place) {
      const part = this.partsOf(place.stream)[place.index];
      // Also throws if the index is beyond the last object, because `part` is then undefined.
      if (part?.number !== ref.objectNumber) throw new Error(`No object ${ref} at its place`);
      if (ref.generationNumber !== 0) return undefined;
      // No string is decrypted here, even with a cipher: `partsOf` has already decrypted the
      // stream as a whole.
      return { isSameAs: (taken) => String(this.parse(part.bytes)) === String(taken) };
    }
    const { generation, body } = this.objectAt(place.at, ref.objectNumber);
    if (generation !== ref.generationNumber) return undefined;
    if (!cipher) return { isSameAs: (taken) => String(this.parse(body)) === String(taken) };
    return {
      isSameAs: (taken) => {
        const decrypt = (text: PdfText) => cipher.decryptString(text.asBytes(), ref);
        const listed = mapStrings(this.parse(body), context, decrypt);
        return String(listed) === String(mapStrings(taken, context, bytesOfDecrypted));
      },
    };
  }

  private parse(bytes: Uint8Array): PDFObject {
    return PDFObjectParser.forBytes(bytes, this.context).parseObject();
  }

  private objectAt(place: number, number: number): { generation: number; body: Buffer } {
    const start = this.bytes.toString('latin1', place, place + 40);
    // Latin-1 gives one character per byte, so the length of `head` is also a byte count: after
    // "12 0 obj" and a line break, the body starts 9 bytes on. Without a match, `found` is
    // undefined, becomes NaN and fails the check below.
    const [head, found, generation] = /^\s*(\d+)\s+(\d+)\s+obj\s*/.exec(start) ?? [''];
    if (Number(found) !== number) throw new Error(`No object ${number} at its place`);
    return { generation: Number(generation), body: this.bytes.subarray(place + head.length) };
  }

  /** Returns the objects in an object stream, in order (ISO 32000-1, 7.5.7). */
  private partsOf(stream: number): readonly Part[] {
    const known = this.streams.get(stream);
    if (known) return known;
    const place = this.places.get(stream);
    if (!place || !('at' in place)) throw new Error(`No stream ${stream}`);
    const { generation, body } = this.objectAt(place.at, stream);
    const packed = this.parse(body) as PDFRawStream;
    // Must come before `decode`, which is where the memory would fill up.
    expectCompressedOnce(packed);
    const { dict, contents } = packed;
    // Encryption was applied after compression, so it is undone first, with the reference of the
    // stream itself.
    const plain = this.cipher?.decryptStream(contents, PDFRef.of(stream, generation)) ?? contents;
    const bytes = decodePDFRawStream(PDFRawStream.of(dict, plain)).decode();
    const first = dict.lookup(PDFName.of('First'), PDFNumber).asNumber();
    const head = Buffer.from(bytes.subarray(0, first)).toString('latin1').trim().split(/\s+/).map(Number);
    const parts: Part[] = [];
    // The head holds pairs of number and offset, counted from `first`. With First 11 and the head
    // "7 0 9 25", object 7 starts at byte 11 and object 9 at 36. A number left without a partner
    // is ignored.
    for (let at = 0; at + 1 < head.length; at += 2) {
      parts.push({ number: head[at]!, bytes: bytes.subarray(first + head[at + 1]!) });
    }
    this.streams.set(stream, parts);
    return parts;
  }
}
