/*
 * Turns an edited PDF back into bytes. Without a usable cross-reference table, pdf-lib writes the
 * whole file anew; otherwise the original bytes stay as they are, and new or changed objects
 * follow them. `append` notes the offset of each object it writes, and `tableOf` or `streamOf`
 * lists these offsets in the form the file already uses.
 */
import { type PDFDict, PDFName, type PDFObject, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import type { OpenPdf } from './openPdf';
import { bytesOfDecrypted, mapStrings } from './texts';

export async function savePdf(pdf: OpenPdf): Promise<Uint8Array> {
  const asItIs = { addDefaultPage: false, updateFieldAppearances: false, useObjectStreams: false };
  if (!pdf.list) return pdf.document.save(asItIs);
  // Embedded fonts and images become objects of the context only here, so `append` would miss them
  // otherwise.
  await pdf.document.flush();
  return append(pdf, pdf.list.start);
}

interface Written {
  readonly ref: PDFRef;
  readonly place: number;
}

/** Appends new and changed objects, then a cross-reference section that points to the previous one (ISO 32000-1, 7.5.6). */
function append(pdf: OpenPdf, earlier: number): Buffer {
  const { document, bytes, changed, lastNumber } = pdf;
  const { context } = document;
  const parts: Buffer[] = [bytes, Buffer.from('\n')];
  let length = bytes.length + 1;
  const written: Written[] = [];
  const write = (ref: PDFRef, object: PDFObject): void => {
    written.push({ ref, place: length });
    const head = Buffer.from(`${ref.objectNumber} ${ref.generationNumber} obj\n`);
    const part = Buffer.concat([head, bytesOf(object), Buffer.from('\nendobj\n')]);
    parts.push(part);
    length += part.length;
  };
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    if (ref.objectNumber > lastNumber || changed.has(ref)) write(ref, encrypted(pdf, ref, object));
  }

  const { Root, Info, ID, Encrypt } = context.trailerInfo;
  const trailer = (Size: number) => context.obj({ Size, Root, Info, ID, Encrypt, Prev: earlier });
  const start = length;
  const end = Buffer.from(`startxref\n${start}\n%%EOF\n`);
  // All cross-reference sections of a file must have the same form, either table or stream.
  if (/^\s*xref/.test(bytes.toString('latin1', earlier, earlier + 20))) {
    const size = context.largestObjectNumber + 1;
    return Buffer.concat([...parts, tableOf(written), bytesOf(trailer(size)), Buffer.from('\n'), end]);
  }
  const ref = context.nextRef();
  const list = trailer(ref.objectNumber + 1);
  // The stream is an object too, so it lists its own offset and `Size` counts it. It bypasses
  // `encrypted`, because readers need it before they can decrypt anything.
  write(ref, streamOf([...written, { ref, place: start }], list));
  return Buffer.concat([...parts, end]);
}

function tableOf(written: readonly Written[]): Buffer {
  const lines = written.map(({ ref, place }) => {
    const [offset, generation] = [String(place), String(ref.generationNumber)];
    // An entry must take exactly 20 bytes, hence the padding and the space before the line break.
    return `${ref.objectNumber} 1\n${offset.padStart(10, '0')} ${generation.padStart(5, '0')} n \n`;
  });
  return Buffer.from(`xref\n${lines.join('')}trailer\n`);
}

const IN_USE = 1;

function streamOf(written: readonly Written[], trailer: PDFDict): PDFRawStream {
  const { context } = trailer;
  const rows = written.map(({ ref, place }) => {
    // One byte for the kind, five for the offset and two for the generation, matching `W` below.
    // Offset 70000 becomes 00 01 11 70 after a leading 00.
    const row = Buffer.alloc(8);
    row.writeUInt8(IN_USE);
    row.writeUIntBE(place, 1, 5);
    row.writeUInt16BE(ref.generationNumber, 6);
    return row;
  });
  trailer.set(PDFName.of('Type'), PDFName.of('XRef'));
  trailer.set(PDFName.of('W'), context.obj([1, 5, 2]));
  // Pairs of first number and count: objects 12 and 15 give [12 1 15 1].
  trailer.set(PDFName.of('Index'), context.obj(written.flatMap(({ ref }) => [ref.objectNumber, 1])));
  return PDFRawStream.of(trailer, Buffer.concat(rows));
}

function bytesOf(object: PDFObject): Buffer {
  const bytes = Buffer.alloc(object.sizeInBytes());
  object.copyBytesInto(bytes, 0);
  return bytes;
}

function encrypted(
  { cipher, list, document: { context } }: OpenPdf,
  ref: PDFRef,
  object: PDFObject,
): PDFObject {
  if (!cipher) return object;
  const place = list?.places.get(ref.objectNumber);
  // Only objects that stand directly in the file had their strings decrypted. Strings from object
  // streams and in new objects may still contain escape sequences, which `asBytes` resolves.
  const isDecrypted = place !== undefined && 'at' in place;
  const encryptTexts = (part: PDFObject): PDFObject =>
    mapStrings(part, context, (text) =>
      cipher.encryptString(isDecrypted ? bytesOfDecrypted(text) : text.asBytes(), ref),
    );
  if (!(object instanceof PDFRawStream)) return encryptTexts(object);
  return PDFRawStream.of(encryptTexts(object.dict) as PDFDict, cipher.encryptStream(object.contents, ref));
}
