import {
  ParseSpeeds,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  type PDFImage,
  PDFName,
  PDFNumber,
  type PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import './boundedParsers';
import { DocumentCipher } from './DocumentCipher';
import { hasSeveralRevisions } from './hasSeveralRevisions';
import type { XrefTable } from './xref';
import { repairPageTypes } from './repairPageTypes';
import { readValidXref } from './readValidXref';
import { valueAt } from './valueAt';

/** A PDF to which objects are added. They are appended to the original bytes, so that existing signatures stay valid. */
export interface OpenPdf {
  readonly document: PDFDocument;
  readonly bytes: Buffer;
  /** Existing objects that must be written again. Objects with numbers above `lastNumber` are new. */
  readonly changed: Set<PDFRef>;
  readonly lastNumber: number;
  /** Undefined if the cross-reference table of the file is damaged. Then `savePdf` cannot append, and rewrites the whole file. */
  readonly list?: XrefTable;
  readonly cipher?: DocumentCipher;
  /** Names that new fields must not use: readers treat fields with the same name as one. */
  readonly fieldNames: Set<string>;
}

const READING = { parseSpeed: ParseSpeeds.Fast, updateMetadata: false };

/** Errors have messages for the user. */
export async function openPdf(bytes: Buffer): Promise<OpenPdf> {
  const { document, cipher, list } = await load(bytes);
  const { context } = document;
  // `Size` also counts deleted objects, so that their numbers are not reused.
  const used = list ? (context.trailerInfo.Size?.asNumber() ?? 0) - 1 : 0;
  context.largestObjectNumber = Math.max(context.largestObjectNumber, used);
  return {
    document,
    bytes,
    changed: new Set(),
    lastNumber: context.largestObjectNumber,
    list,
    cipher,
    fieldNames: fieldNamesOf(document),
  };
}

/** Replaces the English errors of pdf-lib by messages for the user. */
async function load(bytes: Buffer): Promise<Pick<OpenPdf, 'document' | 'cipher' | 'list'>> {
  const asItIs = await PDFDocument.load(bytes, { ...READING, ignoreEncryption: true }).catch(tellUnreadable);
  const { document, cipher } = asItIs.isEncrypted ? await decrypt(bytes, asItIs) : { document: asItIs };
  let list: XrefTable | undefined;
  try {
    list = readValidXref(bytes, document.context, cipher);
    repairPageTypes(document);
    // If the page tree is damaged, pdf-lib may find no pages, and the document would be saved without a stamp.
    if (document.getPages().length === 0) throw new Error('No pages');
  } catch (error) {
    tellUnreadable(error);
  }
  if (isClosed(document)) throw new Error(NO_REMARKS);
  if (!list && cipher) throw new Error('Документ PDF повреждён и зашифрован');
  // Rewriting the file would break its signatures, which cover the damaged bytes.
  if (!list && bytes.includes('/ByteRange')) throw new Error('Документ PDF повреждён и подписан');
  if (!list && (await hasSeveralRevisions(bytes))) tellUnreadable();
  return { document, cipher, list };
}

const NO_REMARKS = 'Автор документа PDF запретил добавлять к нему пометки';

/** Values of `P` in ISO 32000-1, table 254: 1 permits no changes, 2 only filling in forms and signing, 3 also annotations. */
const FORMS = 2;
const ANNOTATIONS = 3;

/** Whether the author's signature forbids annotations. A stamp would make that signature invalid. */
function isClosed({ catalog }: PDFDocument): boolean {
  const references = valueAt(catalog, 'Perms', 'DocMDP', 'Reference');
  if (!(references instanceof PDFArray)) return false;
  return references.asArray().some((_, index) => {
    const permitted = valueAt(references.lookup(index), 'TransformParams', 'P');
    return (permitted instanceof PDFNumber ? permitted.asNumber() : FORMS) < ANNOTATIONS;
  });
}

function tellUnreadable(cause?: unknown): never {
  throw new Error('Документ PDF повреждён', { cause });
}

async function decrypt(
  bytes: Buffer,
  { context }: PDFDocument,
): Promise<Pick<OpenPdf, 'document' | 'cipher'>> {
  const { Encrypt, ID } = context.trailerInfo;
  const document = await PDFDocument.load(bytes, { ...READING, password: '' }).catch((cause: unknown) => {
    throw new Error('Документ PDF открывается только с паролем', { cause });
  });
  const fileId = context.lookupMaybe(ID, PDFArray)?.lookup(0, PDFString, PDFHexString).asBytes();
  const cipher = new DocumentCipher(context.lookup(Encrypt, PDFDict), fileId ?? new Uint8Array());
  if (!cipher.mayAnnotate) throw new Error(NO_REMARKS);
  // pdf-lib also decrypts cross-reference streams, which are never encrypted. This damages the trailer, so it is restored.
  document.context.trailerInfo = context.trailerInfo;
  return { document, cipher };
}

function fieldNamesOf({ catalog, context }: PDFDocument): Set<string> {
  const form = catalog.lookupMaybe(PDFName.of('AcroForm'), PDFDict);
  const fields = form?.lookupMaybe(PDFName.of('Fields'), PDFArray)?.asArray() ?? [];
  const names = fields.map((field) =>
    context.lookupMaybe(field, PDFDict)?.lookupMaybe(PDFName.of('T'), PDFString, PDFHexString)?.decodeText(),
  );
  return new Set(names.filter((name) => name !== undefined));
}

/** Adds a JPEG or PNG picture. It is stored once, even if several pages show it. */
export const addPicture = ({ document }: OpenPdf, bytes: Uint8Array): Promise<PDFImage> =>
  (bytes[0] === 0x89 ? document.embedPng(bytes) : document.embedJpg(bytes)).catch((cause: unknown) => {
    throw new Error('Картинка штампа повреждена', { cause });
  });
