import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { registerFonts } from '../fonts';

/** For tests, which run without a window: fonts from their files. */
const face = (name: string) => `node_modules/@expo-google-fonts/inter/${name}.ttf`;
registerFonts({ regular: face('400Regular/Inter_400Regular'), bold: face('700Bold/Inter_700Bold') });

interface ReadPage {
  readonly width: number;
  readonly height: number;
  /** From the top; what stands side by side is one line. */
  readonly lines: readonly string[];
}

/** The pages of a PDF document as a reader sees them. */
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
