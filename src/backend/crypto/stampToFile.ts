import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { PDFPage } from '@cantoo/pdf-lib';
import { placeStamp } from '../../shared/placeStamp';
import type { StampAreaSettings } from '../../types/pdfStamp';
import { failure, messageOf } from '../failure';
import { shortenBy, writeNewFile } from '../files';

interface StampRequest {
  readonly filePath: string;
  readonly pdfArbitraryArea: StampAreaSettings;
  /** For the copy; beside the file when left out. */
  readonly folder?: string;
}

const ENDING = '_штамп';
/** With room for a number and the endings of signatures and encrypted files. */
const MAX_BYTES = 235;

/** Writes a copy of a PDF file with the rendered stamp on the chosen pages; gives the path of the copy. */
export async function stampToFile({
  filePath,
  pdfArbitraryArea,
  folder,
}: Partial<StampRequest>): Promise<string> {
  if (!filePath) {
    const text = `stampToFile: filePath is ${filePath}`;
    throw failure({ title: 'Отсутствует путь к файлу', text });
  }
  // The library takes a while to load, and few batches have stamps.
  const { addPicture, addWidgetWithPicture, openPdf, savePdf } =
    await import('../../../platform/documents/pdf');
  const pdf = await openPdf(await readFile(filePath));
  if (!pdfArbitraryArea) {
    const text = 'stampToFile: pdfArbitraryArea is undefined';
    throw failure({ title: 'Отсутствует информация об области подписи', text });
  }
  const area = pdfArbitraryArea.pdfMarkedArea ?? {};
  const image = await addPicture(pdf, Buffer.from(area.pdfToImg ?? '', 'base64'));
  const { size, position } = placeStamp(area, image, pdfArbitraryArea.mockupSettings?.position);
  const pages = pdf.document.getPages();
  for (const { number, name } of stampedPages(pdfArbitraryArea, pages)) {
    try {
      const page = pages[number - 1];
      if (!page) throw new Error('В документе нет такой страницы');
      addWidgetWithPicture(pdf, page, image, size, position, name);
    } catch (error) {
      throw failure({
        title: `Не удалось добавить изображение штампа на страницу ${number} в файл ${filePath}`,
        text: `addWidgetWithPicture: ${messageOf(error)}`,
      });
    }
  }
  const { dir, base } = parse(filePath);
  const surplus = Buffer.byteLength(base + ENDING) - MAX_BYTES;
  const { name, ext } = parse(surplus > 0 ? shortenBy(base, surplus) : base);
  const copy = join(folder ?? dir, name + ENDING + ext);
  return writeNewFile(copy, await savePdf(pdf));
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
