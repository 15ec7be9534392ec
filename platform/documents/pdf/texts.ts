import { PDFArray, type PDFContext, PDFDict, PDFHexString, type PDFObject, PDFString } from '@cantoo/pdf-lib';

export type PdfText = PDFString | PDFHexString;

/** A copy of an object in which every text is made anew. */
export function withTexts(
  object: PDFObject,
  context: PDFContext,
  change: (text: PdfText) => Buffer,
): PDFObject {
  if (object instanceof PDFString || object instanceof PDFHexString) {
    return PDFHexString.of(change(object).toString('hex'));
  }
  if (object instanceof PDFArray) {
    const copy = PDFArray.withContext(context);
    for (const item of object.asArray()) copy.push(withTexts(item, context, change));
    return copy;
  }
  if (object instanceof PDFDict) {
    const entries = object
      .entries()
      .map(([name, value]) => [name, withTexts(value, context, change)] as const);
    return PDFDict.fromMapWithContext(new Map(entries), context);
  }
  return object;
}

/** The library gives texts that it has decrypted without the escapes that all others have. */
export const bytesOfDecrypted = (text: PdfText): Buffer =>
  text instanceof PDFString ? Buffer.from(text.asString(), 'latin1') : Buffer.from(text.asBytes());
