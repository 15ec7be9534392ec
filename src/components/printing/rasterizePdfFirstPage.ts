import { getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';

const PIXELS_A_POINT = 2;

/** Starting it takes ten times as long as drawing a page. */
let kept: PDFWorker | undefined;

/** Draws the first page of a PDF document; gives a JPEG picture as a data URL. */
export async function rasterizePdfFirstPage(data: Uint8Array): Promise<string> {
  kept ??= PDFWorker.create({ port: new Worker(workerUrl, { type: 'module' }) });
  const document = await getDocument({ data, worker: kept }).promise;
  try {
    const page = await document.getPage(1);
    const viewport = page.getViewport({ scale: PIXELS_A_POINT });
    const canvas = window.document.createElement('canvas');
    // Lengths in the document are rounded, up or down.
    canvas.width = Math.floor(viewport.width + 0.01);
    canvas.height = Math.floor(viewport.height + 0.01);
    // As for printing: on the screen a page is drawn bit by bit with its frames, and a hidden window has none.
    await page.render({ canvas, viewport, intent: 'print' }).promise;
    const picture = canvas.toDataURL('image/jpeg', 1);
    if (!picture.startsWith('data:image/jpeg')) {
      throw new Error(`No picture of ${canvas.width} by ${canvas.height} pixels can be made`);
    }
    return picture;
  } finally {
    await document.destroy();
  }
}
