import { PDFArray, type PDFContext, PDFDict, PDFHexString, type PDFObject, PDFString } from '@cantoo/pdf-lib';

export type PdfText = PDFString | PDFHexString;

/** Returns a copy of an object in which `change` has replaced the bytes of every string. */
export function mapStrings(
  object: PDFObject,
  context: PDFContext,
  change: (text: PdfText) => Buffer,
): PDFObject {
  if (object instanceof PDFString || object instanceof PDFHexString) {
    return PDFHexString.of(change(object).toString('hex'));
  }
  if (object instanceof PDFArray) {
    const copy = PDFArray.withContext(context);
    for (const item of object.asArray()) copy.push(mapStrings(item, context, change));
    return copy;
  }
  if (object instanceof PDFDict) {
    const entries = object
      .entries()
      .map(([name, value]) => [name, mapStrings(value, context, change)] as const);
    return PDFDict.fromMapWithContext(new Map(entries), context);
  }
  return object;
}

/**
 * Returns the bytes of a string that pdf-lib has decrypted. Unlike a string as written in a file, it contains no escape
 * sequences, so `asBytes` would misread a backslash.
 */
export const bytesOfDecrypted = (text: PdfText): Buffer =>
  text instanceof PDFString ? Buffer.from(text.asString(), 'latin1') : Buffer.from(text.asBytes());
