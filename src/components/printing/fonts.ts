import { Font } from '@react-pdf/renderer';

/** More letters than words of a language have. */
const LONG_WORD = 30;

/** Documents are set in Inter; the faces come as addresses of TTF files. */
export function registerFonts(faces: { readonly regular: string; readonly bold: string }): void {
  Font.register({ family: 'Inter', src: faces.regular, fontWeight: 400 });
  Font.register({ family: 'InterBold', src: faces.bold, fontWeight: 700 });
  // Words stay whole; only what would leave the page, such as a thumbprint or a path, may break anywhere. Nothing gets
  // a hyphen: it would read as part of the path.
  Font.registerHyphenationCallback((word) =>
    (word.length < LONG_WORD ? [word] : Array.from(word)).map((string) => ({ string, hyphen: null })),
  );
}
