import { FONT_SIZE_PX, toPixels } from './toPixels';

/** Maximum nesting of lists, quotations and tables. Deeper nesting would move the text out of view. */
const DEEPEST = 10;
const STRUCK = ':is(u, ins, s, strike, del, [style*="text-decoration"])';
const HEADING = ':is(h1, h2, h3, h4)';
const BLOCKS = 'p, div, hr, blockquote, pre, h1, h2, h3, h4, ul, ol, dl, table';
const MOST_CELLS = 100;
const LARGEST_PRE_PX = 20;

const within = (part: string): string => `${part} `.repeat(DEEPEST + 1);

/** Moves nodes one by one, because browsers accept no more than some 100,000 arguments in one call. */
function moveContent(from: Element, to: Node): void {
  while (from.firstChild) to.appendChild(from.firstChild);
}

function makeDiv(element: HTMLElement): void {
  const made = element.ownerDocument.createElement('div');
  if (element.hasAttribute('style')) made.style.cssText = element.style.cssText;
  moveContent(element, made);
  element.replaceWith(made);
}

/** Corrects elements that are harmless alone, but could hide text if they are nested. */
export function fixNestedElements(root: HTMLElement): void {
  const all = (selector: string) => root.querySelectorAll<HTMLElement>(selector);
  // In nested `sup` or `sub` elements, the text would become too small to read.
  for (const raised of all(':is(sup, sub) :is(sup, sub)')) raised.replaceWith(...raised.childNodes);
  // The line through large text is so thick that it would cover small text inside.
  for (const text of all(`${STRUCK} [style*="font-size"]`)) text.style.removeProperty('font-size');
  // `pre` may contain many spaces in a row. Large ones would push the text out of view.
  for (const text of all('pre [style*="font-size"]')) text.style.removeProperty('font-size');
  for (const text of all('pre'))
    if (!(toPixels(text.style.fontSize) <= LARGEST_PRE_PX)) text.style.fontSize = `${FONT_SIZE_PX}px`;
  // In nested headings, the text would become larger and larger.
  all(`${HEADING} ${HEADING}`).forEach(makeDiv);
  all(within(':is(ul, ol, dd, blockquote)')).forEach(makeDiv);
  // The editor would add a list around these items.
  all(':not(ul, ol) > li').forEach(makeDiv);
  const deepTable = within('table');
  for (const part of all(`${deepTable}, ${deepTable} :is(td, th)`)) {
    part.removeAttribute('border');
    Object.assign(part.style, { padding: '0', border: 'none' });
  }
  for (const row of root.querySelectorAll('tr')) if (row.cells.length > MOST_CELLS) makeLines(row);
  // A paragraph cannot contain blocks in HTML, so a `div` replaces it.
  for (const paragraph of all('p')) if (paragraph.querySelector(BLOCKS)) makeDiv(paragraph);
}

/** Puts each cell of a row on a line of its own. */
function makeLines(row: HTMLTableRowElement): void {
  const lines = row.ownerDocument.createElement('td');
  for (const cell of [...row.cells]) {
    moveContent(cell, lines.appendChild(row.ownerDocument.createElement('div')));
    cell.remove();
  }
  row.append(lines);
}
