import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { registerFonts } from '../fonts';

/** Tests run without a window, so they load the fonts from files. */
const face = (name: string) => `node_modules/@expo-google-fonts/inter/${name}.ttf`;
registerFonts({ regular: face('400Regular/Inter_400Regular'), bold: face('700Bold/Inter_700Bold') });

interface ReadPage {
  readonly width: number;
  readonly height: number;
  /** From top to bottom. Texts side by side are one line. */
  readonly lines: readonly string[];
}

/** Returns size and text of all pages of a PDF document. */
export async function readPages(bytes: Uint8Array): Promise<ReadPage[]> {
  const document = await getDocument({ data: new Uint8Array(bytes), verbosity: 0 }).promise;
  const pages: ReadPage[] = [];
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    const { width, height } = page.getViewport({ scale: 1 });
    const { items } = await page.getTextContent();
    const lines = new Map<number, string>();
    for (const item of items) {
      if (!('str' in item)) continue;
      const fromBottom = Math.round((item.transform as number[])[5]!);
      lines.set(fromBottom, (lines.get(fromBottom) ?? '') + item.str);
    }
    const read = [...lines].sort(([a], [b]) => b - a).map(([, text]) => text.trim().replace(/\s+/g, ' '));
    pages.push({ width, height, lines: read.filter(Boolean) });
  }
  await document.destroy();
  return pages;
}
