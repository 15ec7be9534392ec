import { PDFDict, PDFName, PDFParser } from '@cantoo/pdf-lib';

/**
 * Whether a file contains several versions of an object, or several documents. If its cross-reference table is damaged, nothing
 * tells which of them readers show, so `openPdf` rejects it.
 */
export async function hasSeveralRevisions(bytes: Buffer): Promise<boolean> {
  const parser = PDFParser.forBytesWithOptions(bytes);
  const context = parser['context'];
  const assign = context.assign.bind(context);
  const seen = new Set<number>();
  let documents = 0;
  let hasCopies = false;
  context.assign = (ref, object) => {
    hasCopies ||= seen.has(ref.objectNumber);
    seen.add(ref.objectNumber);
    if (object instanceof PDFDict && object.has(PDFName.of('Pages'))) documents++;
    assign(ref, object);
  };
  await parser.parseDocument();
  return hasCopies || documents > 1;
}
