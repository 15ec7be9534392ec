import { theme } from '../theme/theme';
import { BLOCKED_PICTURE_CLASS } from './cleanLetter';
import { markLightTables, ON_LIGHT_GROUND } from './markLightTables';

/** Content security policy for the frame of a letter: only pictures that came with the letter, and the program's font. */
const POLICY = [
  "default-src 'none'",
  'img-src cid: data:',
  "style-src 'unsafe-inline'",
  `font-src ${window.location.origin}`,
].join('; ');

/** Page of a frame before a letter is put into it. Without the doctype, the browser would use quirks mode. */
export const EMPTY_PAGE = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">`;

const { palette, typography, look } = theme;

/** Has no unit, so that it grows with the font size. Otherwise lines of large text would overlap. */
export const LINE_HEIGHT =
  parseFloat(String(typography.body1.lineHeight)) / parseFloat(String(typography.body1.fontSize));

/** Default styles for letters that have none of their own. */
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
  .${BLOCKED_PICTURE_CLASS} { display: inline-block; margin: 1px; padding: 1px 6px; border: 1px solid ${look.line.strong};
    border-radius: ${look.radius.small}px; font: 14px/18px ${typography.fontFamily}; letter-spacing: 0;
    text-decoration: none; color: ${palette.text.secondary}; background: ${look.surface.paper} }
  a { color: ${look.link.onPaper} }
  img:not([height]) { max-width: 100% }
  @media screen { img:not([height], table img) { max-width: max(100%, 100vw - 60px) } }
  /* Browsers need quadratic time to choose the quotation marks of nested quotations. */
  q::before, q::after { content: '"' }
  /* Browsers need minutes for nested annotations. */
  ruby, rt, rp { display: inline }
  blockquote { margin: 0 0 0 8px; padding-left: 12px; border-left: 2px solid ${look.line.strong} }
`;

/** Returns the font rules of the window with absolute addresses, because a frame does not inherit them. */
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
  // Letters call the font by its common name, so it is declared under that name, too.
  return fonts + fonts.replaceAll('"Inter Variable"', 'Inter');
}

const MOST_SIGNS = 10_000;

/**
 * Inserts an invisible element after every `MOST_SIGNS` characters. Browsers need quadratic time to break a long text into lines
 * if it is not divided.
 */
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
    // The letter may have styles for all `span` elements, which would make this one visible.
    part.style.cssText = 'all: initial !important; display: inline-block !important';
    if (text.length > MOST_SIGNS) text.splitText(text.data.lastIndexOf(' ', MOST_SIGNS) + 1 || MOST_SIGNS);
    text.after(part);
  }
}

const OF_WINDOW = ['position', 'overflow', 'overflow-x', 'overflow-y', 'height', 'min-height', 'max-height'];

/** Adds the default styles to a sanitized letter, and removes styles that do not work in a frame as high as its letter. */
export function addDefaultStyles(letter: HTMLElement, fonts = ''): HTMLElement {
  // Inline styles with `!important` would override the default styles.
  for (const part of [letter, letter.querySelector('body')])
    for (const name of OF_WINDOW) part?.style.removeProperty(name);
  markLightTables(letter);
  partLongLines(letter.querySelector('body')!);
  const styles = letter.ownerDocument.createElement('style');
  styles.textContent = fonts + OWN_STYLES;
  letter.querySelector('head')?.prepend(styles);
  return letter;
}

/** Replaces the content of the page with a sanitized letter. */
export function fillPage(page: Document, letter: HTMLElement, fonts = ownFonts()): void {
  page.documentElement.replaceWith(page.adoptNode(addDefaultStyles(letter, fonts)));
}
