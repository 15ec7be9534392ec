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
 * Gives the file's own list of its objects. Readers that find it damaged look through the whole file instead; once
 * something is added to such a file, they trust the list. So nothing is given for one that leads astray.
 *
 * The library knows no list: it takes the last copy of everything in the file. A second page under the number of the one
 * that readers show would come into the stamped copy, unseen until then. Such a file is refused, and what the list calls
 * deleted is taken out of the document.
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
      // Some programs give the lists themselves wrong places; nobody looks for them there.
      if (isObjectList(object)) continue;
      const listed = objects.find(ref);
      if (!listed) deleted.push(ref);
      // Of the old objects, only dictionaries are ever written again.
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

const isObjectList = (object: unknown): boolean =>
  object instanceof PDFRawStream && object.dict.get(PDFName.of('Type')) === PDFName.of('XRef');
