/*
 * Prints one picture on the chosen pages of a PDF and gives back the new bytes. The picture is
 * added once, and its size and wished position are computed once; then each chosen page gets a
 * place of its own. Saving comes after the loop, so a failure on one page yields no document at
 * all.
 */
import { readFile } from 'node:fs/promises';
import type { PDFPage } from '@cantoo/pdf-lib';
import {
  addPicture,
  addWidgetWithPicture,
  openPdf,
  savePdf,
  visiblePage,
} from '../../../platform/documents/pdf';
import { keepDistances, placeStamp } from '../../shared/files/placeStamp';
import type { ErrorMsg } from '../../types/errors';
import type { StampAreaSettings } from '../../types/pdfStamp';
import { failure, messageOf } from '../failure';

export interface PdfStampOptions {
  readonly filePath: string;
  /** Content of the file, if it was already read. */
  readonly content?: Uint8Array;
  readonly pdfArbitraryArea: StampAreaSettings;
}

export type StampedDocument = { readonly bytes: Uint8Array } | { readonly error: ErrorMsg };

/** Returns the PDF document with a printed stamp on the chosen pages. */
export async function stampDocument({
  filePath,
  content,
  pdfArbitraryArea,
}: PdfStampOptions): Promise<Uint8Array> {
  // The view's offset and length must go along: `content.buffer` alone could also hold bytes
  // before or after the document.
  const pdf = await openPdf(
    content ? Buffer.from(content.buffer, content.byteOffset, content.byteLength) : await readFile(filePath),
  );
  const area = pdfArbitraryArea.pdfMarkedArea ?? {};
  const image = await addPicture(pdf, Buffer.from(area.pdfToImg ?? '', 'base64'));
  const { size, position } = placeStamp(area, image, pdfArbitraryArea.mockupSettings?.position);
  const pages = pdf.document.getPages();
  const stamped = stampedPages(pdfArbitraryArea, pages);
  // An empty `pageNumbers` ends here, and so does a missing `pagesSelection`.
  if (stamped.length === 0) {
    const text = 'Не указаны номера страниц для штампа';
    throw failure({ title: `Не удалось проставить штамп в документ ${filePath}`, text });
  }
  for (const { number, name } of stamped) {
    try {
      // Numbers start at 1: page 4 of a document with 3 pages reads `pages[3]`, finds nothing and
      // is refused.
      const page = pages[number - 1];
      if (!page) throw new Error('В документе нет такой страницы');
      // Pages may differ in size, so the common position is fitted to each one.
      const place = keepDistances(position, area, visiblePage(page));
      addWidgetWithPicture(pdf, page, image, size, place, name);
    } catch (error) {
      throw failure({
        title: `Не удалось добавить изображение штампа на страницу ${number} в файл ${filePath}`,
        text: `addWidgetWithPicture: ${messageOf(error)}`,
      });
    }
  }
  return savePdf(pdf);
}

function stampedPages({ pagesSelection, pageNumbers = [] }: StampAreaSettings, pages: readonly PDFPage[]) {
  const named = (number: number) => ({ number, name: `stamp ${number}` });
  switch (pagesSelection) {
    case 'all':
      return pages.map((_, index) => named(index + 1));
    case 'some':
      return pageNumbers.map(named);
    case 'last':
      return [{ number: pages.length, name: undefined }];
    default:
      return [];
  }
}
