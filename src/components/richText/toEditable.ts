import { mayPastePicturesOf } from '../letter/copiedLetters';
import { theme } from '../theme/theme';
import { parseVisibleHtml } from '../visibleHtml/parseVisibleHtml';

const TEXT_STYLES = ['color', 'font-family', 'font-size', 'background-color'];
const INLINE = 'a, b, br, code, del, em, i, img, ins, s, span, strike, strong, sub, sup, u';
/** Elements that mail programs put around whole texts. */
const AROUND_BLOCKS = 'div, b, span';
const BLOCKS = 'p, div, h1, h2, h3, h4, li, td, th, blockquote, pre, table, ul, ol';
const PARTS = `${BLOCKS}, thead, tbody, tfoot, tr`;

/** Copies colour and font of an element to the blocks inside it. The font size is left out, or else headings would shrink. */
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

/** Moves colours and fonts of paragraphs and cells to their texts, because the editor supports them only there. */
function moveStylesToTexts(root: HTMLElement): void {
  for (const block of root.querySelectorAll<HTMLElement>(BLOCKS)) {
    if (block.matches('table, ul, ol')) continue;
    const span = document.createElement('span');
    for (const name of TEXT_STYLES) {
      // The background of a cell stays on the cell.
      if (name === 'background-color' && block.matches('td, th')) continue;
      span.style.setProperty(name, block.style.getPropertyValue(name));
    }
    if (!span.style.length) continue;
    if (span.style.color) keepLinkColors(block);
    wrapTexts(block, span);
  }
}

/** Gives links a colour of their own, or else they would take that of the text around them. */
function keepLinkColors(block: HTMLElement): void {
  for (const link of block.querySelectorAll<HTMLElement>('a[href]')) {
    if (link.closest(BLOCKS) !== block) continue;
    const words = document.createElement('span');
    words.style.color = link.style.color || theme.look.link.onPaper;
    words.append(...link.childNodes);
    link.append(words);
  }
}

/**
 * Converts lines in `div` elements to paragraphs, because the editor supports only these. Without margins, the lines stay as
 * close together as they were.
 */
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

/** Wraps each line of text between the blocks of a container in a copy of `wrapper`. */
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
      if (node.nodeName === 'BR') line = undefined;
    }
  }
}

/** Wraps text beside paragraphs in paragraphs, or else the editor would join words and double empty lines. */
function wrapLooseTexts(container: Element): void {
  if ([...container.childNodes].every(isInline)) return;
  const line = document.createElement('p');
  line.style.margin = '0';
  wrapTexts(container, line);
}

/** Wraps text in cells in paragraphs without margins. Those that the editor adds have margins and would double the row height. */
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

/** Whether only white space follows in the same paragraph. */
function isLast(node: Node): boolean {
  let next = node.nextSibling;
  while (next?.nodeType === Node.TEXT_NODE && !next.textContent?.trim()) next = next.nextSibling;
  if (next || !node.parentElement) return false;
  return node.parentElement.matches(BLOCKS) || isLast(node.parentElement);
}

/** Removes the last line break of each paragraph. Browsers do not show it, but the editor would. */
function dropLastBreaks(root: HTMLElement): void {
  for (const lineBreak of root.querySelectorAll('br')) if (isLast(lineBreak)) lineBreak.remove();
}

/** Converts HTML from outside for the editor, without scripts and hidden text, and only with styles that the editor supports. */
export function toEditable(html: string, isPasted = false): string {
  const root = parseVisibleHtml(html, isPasted ? mayPastePicturesOf : undefined);
  // Text that was copied in the editor itself needs no conversion.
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
