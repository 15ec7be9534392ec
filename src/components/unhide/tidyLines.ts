const BLOCKS = 'p, div, blockquote, pre, h1, h2, h3, h4, ul, ol, li, dl, dt, dd, hr';

/** More of them in one place would push what follows out of sight. */
const MOST_EMPTY_LINES = 3;
const MOST_EMPTY_ROWS = 20;
const MOST_BLANKS = 8;
/** Programs and lists are moved in by them. */
const MOST_BLANKS_AS_TYPED = 40;

/** Takes out what only keeps the parts of a text apart, as far as there is too much of it. */
export function tidyLines(root: Element): void {
  let seen = 0;
  /** Since something was seen last. */
  let [emptyLines, emptyRows, blanks] = [0, 0, 0];
  let isLineBegun = false;

  function see(): void {
    seen++;
    [emptyLines, emptyRows, blanks] = [0, 0, 0];
    isLineBegun = true;
  }

  function endLine(): void {
    isLineBegun = false;
    blanks = 0;
  }

  function tidyText(text: Text, isAsTyped: boolean): void {
    const data = isAsTyped
      ? text.data.replace(/(\n[^\S\n]*){5,}/g, '\n\n\n\n')
      : text.data.replace(/[ \t\r\n]+/g, ' ');
    const most = isAsTyped ? MOST_BLANKS_AS_TYPED : MOST_BLANKS;
    text.data = data.replace(/\s+|\S+/g, (part) => {
      if (/\S/.test(part)) {
        see();
        return part;
      }
      const kept = part.slice(0, Math.max(0, most - blanks));
      blanks += part.length;
      return kept;
    });
  }

  function tidy(node: Node, isAsTyped: boolean): void {
    if (node.nodeType === Node.TEXT_NODE) return tidyText(node as Text, isAsTyped);
    const element = node as Element;
    const name = element.localName;
    if (name === 'img') return see();
    if (name === 'br') {
      if (!isLineBegun && ++emptyLines > MOST_EMPTY_LINES) element.remove();
      return endLine();
    }
    const isBlock = element.matches(BLOCKS);
    const before = { seen, emptyLines };
    if (isBlock || name === 'td' || name === 'th') endLine();
    for (const child of [...element.childNodes]) tidy(child, isAsTyped || name === 'pre');
    if (isBlock) endLine();
    if (seen > before.seen) return;
    if (name === 'tr') {
      emptyLines = before.emptyLines;
      if (++emptyRows > MOST_EMPTY_ROWS) element.remove();
    } else if (isBlock) {
      // The line break of an empty block may have been counted already.
      if (emptyLines === before.emptyLines) emptyLines++;
      if (emptyLines > MOST_EMPTY_LINES) element.remove();
    }
  }
  for (const child of [...root.childNodes]) tidy(child, false);
}
