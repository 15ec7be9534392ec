import { PDFDict, PDFName, type PDFObject, PDFStream } from '@cantoo/pdf-lib';

/** Follows names through the records of a file. Nothing where one is missing, or is no record in a damaged file. */
export function valueAt(owner: PDFObject | undefined, ...names: readonly string[]): PDFObject | undefined {
  let found = owner;
  for (const name of names) {
    const record = found instanceof PDFStream ? found.dict : found;
    found = record instanceof PDFDict ? record.lookup(PDFName.of(name)) : undefined;
  }
  return found;
}
