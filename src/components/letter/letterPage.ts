import { theme } from '../theme/theme';
import { HELD_BACK } from './cleanLetter';
import { markLightTables, ON_LIGHT_GROUND } from './markLightTables';

/** What the frame of a letter may load: pictures that came with the letter, and the program's font. */
const POLICY = [
  "default-src 'none'",
  'img-src cid: data:',
  "style-src 'unsafe-inline'",
  `font-src ${window.location.origin}`,
].join('; ');

/** The page of a frame before a letter is put into it. Browsers lay out pages without a type by rules of their own. */
export const EMPTY_PAGE = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">`;

const { palette, typography, look } = theme;

/** Without a unit it grows with the letters: larger ones would cover the lines around otherwise. */
export const LINE_HEIGHT =
  parseFloat(String(typography.body1.lineHeight)) / parseFloat(String(typography.body1.fontSize));

/** How a letter looks that says nothing about it. */
const OWN_STYLES = `
  html { font: ${typography.body1.fontSize}/${LINE_HEIGHT} ${typography.fontFamily};
    color: ${palette.text.primary}; overflow-wrap: break-word;
    scrollbar-width: thin; scrollbar-color: ${look.line.field} transparent }
  body { margin: 0 }
  :where(.${ON_LIGHT_GROUND}) { color: ${palette.text.primary} }
  @media screen {
    /* Longer lines are hard to follow. Tables and pictures that need more room take it. */
    body { max-width: ${look.size.letterLine}px }
    :where(table:not(table table, [align], [width], [style*="width"])) {
      margin-right: min(0px, ${look.size.letterLine}px - 100vw) }
  }
  @media print { pre { white-space: pre-wrap } }
  /* The frame is as high as its letter: what a letter says of the height of a window would hide it. What is important in the first
     layer comes before all sheets. */
  @layer window { :root, body { position: static !important; overflow: visible !important;
    height: auto !important; min-height: 0 !important; max-height: none !important } }
  .${HELD_BACK} { display: inline-block; margin: 1px; padding: 1px 6px; border: 1px solid ${look.line.strong};
    border-radius: ${look.radius.small}px; font: 14px/18px ${typography.fontFamily}; letter-spacing: 0;
    text-decoration: none; color: ${palette.text.secondary}; background: ${look.surface.paper} }
  a { color: ${look.link.onPaper} }
  img:not([height]) { max-width: 100% }
  @media screen { img:not([height], table img) { max-width: max(100%, 100vw - 60px) } }
  blockquote { margin: 0 0 0 8px; padding-left: 12px; border-left: 2px solid ${look.line.strong} }
`;

/** The fonts of the window; a frame has none of its own. */
function ownFonts(): string {
  const rules = [...document.styleSheets].flatMap((sheet) =>
    [...sheet.cssRules].filter((rule) => rule instanceof CSSFontFaceRule).map((rule) => ({ sheet, rule })),
  );
  const fonts = rules
    .map(({ sheet, rule }) =>
      rule.cssText.replace(
        /url\("?([^")]+)"?\)/g,
        (_, url: string) => `url("${new URL(url, sheet.href ?? document.baseURI).href}")`,
      ),
    )
    .join('\n');
  // Letters call it by the name that people know.
  return fonts + fonts.replaceAll('"Inter Variable"', 'Inter');
}

/**
 * Parts as high as the window would be as high as the whole letter, which grows with them. Those that keep their place in it
 * would add nothing to that height, and go unseen.
 */
function dropWindowPlaces(letter: Element): void {
  const replace = (css: string): string =>
    css.replace(/(?<![\d.])[\d.]+[sld]?vh\b/gi, 'auto').replace(/(\bposition\s*:\s*)fixed\b/gi, '$1static');
  for (const sheet of letter.querySelectorAll('style')) sheet.textContent = replace(sheet.textContent);
  for (const part of letter.querySelectorAll('[style*="vh" i], [style*="fixed" i]')) {
    part.setAttribute('style', replace(part.getAttribute('style')!));
  }
}

const MOST_SIGNS = 10_000;

/** Browsers take time with the square of what stands in one line before they break it: something without a size parts it. */
function partLongLines(body: Element): void {
  const page = body.ownerDocument;
  const texts = page.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  let length = 0;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (!text.data.trim() || text.parentElement!.matches('style')) continue;
    length += text.length;
    if (length <= MOST_SIGNS) continue;
    length = 0;
    const part = page.createElement('span');
    // Nor the looks that the letter gives to parts of this name.
    part.style.cssText = 'all: initial !important; display: inline-block !important';
    if (text.length > MOST_SIGNS) text.splitText(text.data.lastIndexOf(' ', MOST_SIGNS) + 1 || MOST_SIGNS);
    text.after(part);
  }
}

const OF_WINDOW = ['position', 'overflow', 'overflow-x', 'overflow-y', 'height', 'min-height', 'max-height'];

/** Gives a cleaned letter the looks that it does not bring itself. */
export function dressLetter(letter: HTMLElement, fonts = ''): HTMLElement {
  dropWindowPlaces(letter);
  // Marked as important they would come before all sheets.
  for (const part of [letter, letter.querySelector('body')])
    for (const name of OF_WINDOW) part?.style.removeProperty(name);
  markLightTables(letter);
  partLongLines(letter.querySelector('body')!);
  const styles = letter.ownerDocument.createElement('style');
  styles.textContent = fonts + OWN_STYLES;
  letter.querySelector('head')?.prepend(styles);
  return letter;
}

/** Puts a cleaned letter in the place of whatever the page shows. */
export function fillPage(page: Document, letter: HTMLElement, fonts = ownFonts()): void {
  page.documentElement.replaceWith(page.adoptNode(dressLetter(letter, fonts)));
}
