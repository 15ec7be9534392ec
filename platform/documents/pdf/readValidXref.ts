import {
  type PDFContext,
  PDFInvalidObject,
  PDFName,
  PDFRawStream,
  type PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import type { DocumentCipher } from './DocumentCipher';
import { XrefObjects } from './XrefObjects';
import { type XrefTable, readXrefTable } from './xref';

/**
 * Returns the cross-reference table of the file, or undefined if it is damaged. Then nothing may be appended: readers ignore a
 * damaged table and scan the whole file, but would trust it again once something is appended.
 *
 * pdf-lib ignores the table and reads the last copy of each object in the file. Throws if that is not the copy that readers
 * show, because hidden content could appear in the stamped document. Removes objects from `context` that the table marks as
 * deleted.
 */
export function readValidXref(
  bytes: Buffer,
  context: PDFContext,
  cipher?: DocumentCipher,
): XrefTable | undefined {
  const deleted: PDFRef[] = [];
  let list: XrefTable;
  let isAsListed: boolean;
  try {
    list = readXrefTable(bytes);
    isAsListed = list.root === String(context.trailerInfo.Root);
    const objects = new XrefObjects(bytes, list.places, cipher);
    for (const [ref, object] of context.enumerateIndirectObjects()) {
      // Some programs write wrong offsets for cross-reference streams. Readers do not need these offsets.
      if (isXrefStream(object)) continue;
      const listed = objects.find(ref);
      if (!listed) deleted.push(ref);
      // Streams need not be compared: `savePdf` may write a changed dictionary again, but never an existing stream.
      else if (!(object instanceof PDFStream || object instanceof PDFInvalidObject))
        isAsListed &&= listed.isSameAs(object);
    }
  } catch {
    return undefined;
  }
  if (!isAsListed) throw new Error('The file holds other copies of what its list leads to');
  for (const ref of deleted) context.delete(ref);
  return list;
}

const isXrefStream = (object: unknown): boolean =>
  object instanceof PDFRawStream && object.dict.get(PDFName.of('Type')) === PDFName.of('XRef');
