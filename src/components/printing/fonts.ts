import { Font } from '@react-pdf/renderer';

/** In characters. Words of this length or more may break anywhere. */
const LONG_WORD = 30;

/** Registers the Inter fonts. `faces` contains the URLs of TTF files. */
export function registerFonts(faces: { readonly regular: string; readonly bold: string }): void {
  Font.register({ family: 'Inter', src: faces.regular, fontWeight: 400 });
  Font.register({ family: 'InterBold', src: faces.bold, fontWeight: 700 });
  // Only very long words, such as thumbprints and paths, may break, or else they would run over the edge of the page. They get no
  // hyphen, because it would look like a part of the path.
  Font.registerHyphenationCallback((word) =>
    (word.length < LONG_WORD ? [word] : Array.from(word)).map((string) => ({ string, hyphen: null })),
  );
}
