import { removeRow } from './fitTables';

const BLOCKS = 'p, div, blockquote, pre, h1, h2, h3, h4, ul, ol, li, dl, dt, dd, hr, table, tr';

/** More empty lines would push the following text out of view. */
const MOST_EMPTY_LINES = 6;
const MOST_BLANKS = 8;
/** Maximum number of characters that non-breaking spaces may keep on one line. */
const LONGEST_HELD = 40;
/** Higher than `MOST_BLANKS`, because spaces in `pre` align columns of numbers. */
const MOST_BLANKS_IN_PRE = 40;
/** In columns. `pre` elements with longer lines are wrapped. */
const LONGEST_LINE_IN_PRE = 120;
/** In columns. A tab leads to the next multiple of this width. */
const TAB_WIDTH = 8;

function columnsOf(line: string): number {
  let columns = 0;
  for (const sign of line) columns += sign === '\t' ? TAB_WIDTH - (columns % TAB_WIDTH) : 1;
  return columns;
}

/** Removes spaces and empty lines if there are too many in a row, whatever elements they are in. */
export function tidyLines(root: Element): void {
  /** Number of words and pictures so far. */
  let seen = 0;
  /** Empty lines since the last word or picture, and spaces since then in the current line. */
  let [emptyLines, blanks] = [0, 0];
  /** Number of characters since the last place where the line can break. */
  let held = 0;

  function see(): void {
    seen++;
    [emptyLines, blanks] = [0, 0];
  }

  function tidyText(text: Text, isInPre: boolean): void {
    const data = isInPre ? text.data : text.data.replace(/[ \t\r\n]+/g, ' ');
    text.data = data.replace(/\n|[^\S\n]|\S+/g, (part) => {
      if (part === '\n') {
        blanks = 0;
        return ++emptyLines > MOST_EMPTY_LINES ? '' : part;
      }
      held = part === ' ' ? 0 : held + part.length;
      if (!/\s/.test(part)) {
        see();
        return part;
      }
      if (++blanks > (isInPre ? MOST_BLANKS_IN_PRE : MOST_BLANKS)) return '';
      if (held <= LONGEST_HELD) return part;
      held = 0;
      return ' ';
    });
  }

  function tidyElement(element: HTMLElement, isInPre: boolean): void {
    const { localName: name } = element;
    if (name === 'img') return see();
    const isBlock = element.matches(BLOCKS);
    const before = { seen, emptyLines };
    if (isBlock || name === 'br' || name === 'td' || name === 'th') blanks = held = 0;
    if (
      name === 'pre' &&
      element.textContent.split('\n').some((line) => columnsOf(line) > LONGEST_LINE_IN_PRE)
    )
      element.style.whiteSpace = 'pre-wrap';
    tidy(element, isInPre || name === 'pre');
    if (seen > before.seen || !(isBlock || name === 'br')) return;
    if (name === 'tr') {
      // However many lines its cells have, an empty row counts as one line.
      for (const cell of (element as HTMLTableRowElement).cells) cell.textContent = '\u00a0';
      emptyLines = before.emptyLines;
    }
    // Lines within an empty block are counted already.
    if (emptyLines === before.emptyLines) emptyLines++;
    if (emptyLines <= MOST_EMPTY_LINES) return;
    if (name === 'tr') removeRow(element as HTMLTableRowElement);
    else element.remove();
  }

  function tidy(parent: Element, isInPre: boolean): void {
    for (const node of [...parent.childNodes])
      if (node.nodeType === Node.TEXT_NODE) tidyText(node as Text, isInPre);
      else tidyElement(node as HTMLElement, isInPre);
  }
  tidy(root, false);
}
