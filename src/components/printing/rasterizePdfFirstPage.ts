import { getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';

const PIXELS_A_POINT = 2;

/** Kept, because starting the worker takes ten times as long as drawing a page. */
let kept: PDFWorker | undefined;

/** Draws the first page of a PDF document, and returns a JPEG image as a data URL. */
export async function rasterizePdfFirstPage(data: Uint8Array): Promise<string> {
  kept ??= PDFWorker.create({ port: new Worker(workerUrl, { type: 'module' }) });
  const document = await getDocument({ data, worker: kept }).promise;
  try {
    const page = await document.getPage(1);
    const viewport = page.getViewport({ scale: PIXELS_A_POINT });
    const canvas = window.document.createElement('canvas');
    // Page sizes are rounded. If a side is slightly shorter than a whole number of pixels, 0.01 keeps its last pixel.
    canvas.width = Math.floor(viewport.width + 0.01);
    canvas.height = Math.floor(viewport.height + 0.01);
    // Drawn as for printing. For the screen, the page would be drawn in animation frames, which a hidden window does not have.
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
