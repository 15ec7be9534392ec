import { isCopied } from '../letter/copiedLetters';
import { theme } from '../theme/theme';
import { parseVisibleHtml } from '../visibleHtml/parseVisibleHtml';

const TEXT_STYLES = ['color', 'font-family', 'font-size', 'background-color'];
const INLINE = 'a, b, br, code, del, em, i, img, ins, s, span, strike, strong, sub, sup, u';
/** What programs put around whole texts. */
const AROUND_BLOCKS = 'div, b, span';
const BLOCKS = 'p, div, h1, h2, h3, h4, li, td, th, blockquote, pre, table, ul, ol';
const PARTS = `${BLOCKS}, thead, tbody, tfoot, tr`;

/** What has a look for all blocks in it says so to each of them. Sizes are left out: those of headings follow from them. */
function passLooksDown(root: HTMLElement): void {
  for (const part of root.querySelectorAll<HTMLElement>(PARTS)) {
    if (!part.hasAttribute('style')) continue;
    for (const name of ['color', 'font-family']) {
      const value = part.style.getPropertyValue(name);
      if (!value) continue;
      for (const child of part.children as HTMLCollectionOf<HTMLElement>)
        if (child.matches(PARTS) && !child.style.getPropertyValue(name)) child.style.setProperty(name, value);
    }
  }
}

/** The editor knows colours and fonts of texts, not of paragraphs and cells. */
function moveStylesToTexts(root: HTMLElement): void {
  for (const block of root.querySelectorAll<HTMLElement>(BLOCKS)) {
    if (block.matches('table, ul, ol')) continue;
    const span = document.createElement('span');
    for (const name of TEXT_STYLES) {
      // The fill of a cell belongs to the cell.
      if (name === 'background-color' && block.matches('td, th')) continue;
      span.style.setProperty(name, block.style.getPropertyValue(name));
    }
    if (!span.style.length) continue;
    if (span.style.color) keepLinkColors(block);
    wrapTexts(block, span);
  }
}

/** Links do not take the colour of the text around them. */
function keepLinkColors(block: HTMLElement): void {
  for (const link of block.querySelectorAll<HTMLElement>('a[href]')) {
    if (link.closest(BLOCKS) !== block) continue;
    const words = document.createElement('span');
    words.style.color = link.style.color || theme.look.link.onPaper;
    words.append(...link.childNodes);
    link.append(words);
  }
}

/** Lines of mail programs that write no paragraphs stand close together; the editor knows only paragraphs. */
function makeParagraphs(root: HTMLElement): void {
  for (const line of root.querySelectorAll('div')) {
    if (line.querySelector(BLOCKS)) continue;
    const paragraph = document.createElement('p');
    paragraph.style.cssText = line.style.cssText;
    paragraph.style.margin ||= '0';
    if (line.dir) paragraph.dir = line.dir;
    paragraph.append(...line.childNodes);
    line.replaceWith(paragraph);
  }
}

const isInline = (node: Node): boolean =>
  !(node instanceof Element) || (node.matches(INLINE) && !node.querySelector(BLOCKS));

/** Puts all texts that stand between the blocks of a container into copies of an element, line by line. */
function wrapTexts(container: Element, wrapper: HTMLElement): void {
  let line: Node | undefined;
  for (const node of [...container.childNodes]) {
    if (!isInline(node)) line = undefined;
    else if (line || node instanceof Element || node.nodeValue?.trim()) {
      if (!line) {
        line = wrapper.cloneNode();
        node.before(line);
      }
      line.appendChild(node);
      // A line break ends the line.
      if (node.nodeName === 'BR') line = undefined;
    }
  }
}

/** Beside paragraphs the editor would join words that stand in none, and make two empty lines of one. */
function wrapLooseTexts(container: Element): void {
  if ([...container.childNodes].every(isInline)) return;
  const line = document.createElement('p');
  line.style.margin = '0';
  wrapTexts(container, line);
}

/** What stands in a cell without a paragraph has no gaps above and below it: rows would be twice as high. */
function fillCells(root: HTMLElement): void {
  for (const cell of root.querySelectorAll('td, th')) {
    const nodes = [...cell.childNodes];
    if (!nodes.every(isInline)) continue;
    const line = document.createElement('p');
    line.style.margin = '0';
    line.append(...nodes);
    cell.append(line);
  }
}

/** Whether nothing but blanks follows in the same paragraph. */
function isLast(node: Node): boolean {
  let next = node.nextSibling;
  while (next?.nodeType === Node.TEXT_NODE && !next.textContent?.trim()) next = next.nextSibling;
  if (next || !node.parentElement) return false;
  return node.parentElement.matches(BLOCKS) || isLast(node.parentElement);
}

/** Browsers show no line after the last break of a paragraph; the editor would. */
function dropLastBreaks(root: HTMLElement): void {
  for (const lineBreak of root.querySelectorAll('br')) if (isLast(lineBreak)) lineBreak.remove();
}

/** HTML from outside as the editor can take it: harmless, openly readable, and with the looks that it can keep. */
export function toEditable(html: string, isPasted = false): string {
  const root = parseVisibleHtml(html, isPasted ? isCopied : undefined);
  // What the editor has copied itself.
  if (!root.querySelector('[data-pm-slice]')) {
    makeParagraphs(root);
    for (const container of [root, ...root.querySelectorAll(AROUND_BLOCKS)]) wrapLooseTexts(container);
    passLooksDown(root);
    moveStylesToTexts(root);
    fillCells(root);
    dropLastBreaks(root);
  }
  return root.innerHTML;
}
