import {
  ParseSpeeds,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  type PDFImage,
  PDFName,
  PDFString,
} from '@cantoo/pdf-lib';

/** A document that grows: whatever is added stands behind its old bytes, so that signatures inside stay valid. */
export interface OpenPdf {
  readonly document: PDFDocument;
  readonly bytes: Uint8Array;
  /** What was there before and has to be written anew. */
  readonly changes: ReturnType<PDFDocument['takeSnapshot']>;
  /** Two fields of one name would count as one. */
  readonly fieldNames: Set<string>;
}

export async function openPdf(bytes: Uint8Array): Promise<OpenPdf> {
  const document = await PDFDocument.load(bytes, {
    parseSpeed: ParseSpeeds.Fast,
    ignoreEncryption: true,
    updateMetadata: false,
  });
  // What is added would have to be encrypted too, and the document's author may forbid changes.
  if (document.isEncrypted) throw new Error('Документ PDF защищён от изменений');
  const { context } = document;
  // Numbers of objects that were deleted are not given out again.
  const used = (context.trailerInfo.Size?.asNumber() ?? 0) - 1;
  context.largestObjectNumber = Math.max(context.largestObjectNumber, used);
  return { document, bytes, changes: document.takeSnapshot(), fieldNames: fieldNamesOf(document) };
}

function fieldNamesOf({ catalog, context }: PDFDocument): Set<string> {
  const form = catalog.lookupMaybe(PDFName.of('AcroForm'), PDFDict);
  const fields = form?.lookupMaybe(PDFName.of('Fields'), PDFArray)?.asArray() ?? [];
  const names = fields.map((field) =>
    context.lookupMaybe(field, PDFDict)?.lookupMaybe(PDFName.of('T'), PDFString, PDFHexString)?.decodeText(),
  );
  return new Set(names.filter((name) => name !== undefined));
}

/** A JPEG or PNG picture; one object, however often it is shown. */
export const addPicture = ({ document }: OpenPdf, bytes: Uint8Array): Promise<PDFImage> =>
  bytes[0] === 0x89 ? document.embedPng(bytes) : document.embedJpg(bytes);

export async function savePdf({ document, bytes, changes }: OpenPdf): Promise<Uint8Array> {
  const start = document.context.pdfFileDetails.prevStartXRef;
  const hasTable = Buffer.from(bytes.subarray(start, start + 20))
    .toString('latin1')
    .trimStart()
    .startsWith('xref');
  // Readers expect every part of a file to list its objects in the same way.
  const added = await document.saveIncremental(changes, {
    useObjectStreams: !hasTable,
    objectsPerTick: ParseSpeeds.Fast,
  });
  return Buffer.concat([bytes, added]);
}
