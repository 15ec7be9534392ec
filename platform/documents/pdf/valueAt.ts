import { PDFDict, PDFName, type PDFObject, PDFStream } from '@cantoo/pdf-lib';

/** Follows a path of dictionary keys. Returns undefined if a key is missing, or if a value before the last is no dictionary. */
export function valueAt(owner: PDFObject | undefined, ...names: readonly string[]): PDFObject | undefined {
  let found = owner;
  for (const name of names) {
    const record = found instanceof PDFStream ? found.dict : found;
    found = record instanceof PDFDict ? record.lookup(PDFName.of(name)) : undefined;
  }
  return found;
}
