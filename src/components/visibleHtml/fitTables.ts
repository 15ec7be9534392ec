import { limitPicture } from './allowedStyles';
import { toPixels } from './toPixels';

/** In pixels. Wider rows would move their last cells out of view. */
const WIDEST_ROW = 800;
/** Width of an average character. */
const LETTER_PX = 8;
/** Longer runs of empty cells are joined to one cell, which takes no space. */
const MOST_EMPTY_CELLS = 20;

/** Whether cells in a part of a table overlap. Browsers would draw one over the other. */
function hasOverlap(rows: readonly HTMLTableRowElement[]): boolean {
  /** For each column, the first row that no cell from above covers. */
  const free: number[] = [];
  const isTaken = (column: number, line: number): boolean => (free[column] ?? 0) > line;
  return rows.some((row, line) => {
    let column = 0;
    return Array.from(row.cells).some((cell) => {
      while (isTaken(column, line)) column++;
      for (const end = column + cell.colSpan; column < end; column++) {
        if (isTaken(column, line)) return true;
        free[column] = line + cell.rowSpan;
      }
      return false;
    });
  });
}

function joinEmptyCells(row: HTMLTableRowElement): void {
  let empty: HTMLTableCellElement[] = [];
  for (const cell of [...row.cells, undefined]) {
    const isEmpty =
      cell && !cell.hasAttribute('rowspan') && !/\S/.test(cell.textContent) && !cell.querySelector('img');
    if (isEmpty) empty.push(cell);
    else {
      if (empty.length > MOST_EMPTY_CELLS) {
        empty[0]!.colSpan = empty.reduce((sum, { colSpan }) => sum + colSpan, 0);
        for (const one of empty.slice(1)) one.remove();
      }
      empty = [];
    }
  }
}

function dropWidths(row: Element): void {
  for (const part of row.querySelectorAll<HTMLElement>('[style], td, th, img')) {
    part.style.removeProperty('width');
    part.style.removeProperty('white-space');
    if (part.matches('td, th')) part.style.paddingLeft = part.style.paddingRight = '1px';
    if (part.matches('img')) {
      part.removeAttribute('width');
      limitPicture(part);
    }
  }
}

const pixelsOf = (length: string): number => toPixels(length) || 0;

/** Returns the width in pixels that an element needs by its styles and content. Rows that are too wide lose their cell widths. */
function fitWidths(part: HTMLElement, cellPadding = 0): number {
  const { style } = part;
  const padding = part.matches('table') ? Number(part.getAttribute('cellpadding')) : cellPadding;
  const inner = Array.from(part.children, (child) => fitWidths(child as HTMLElement, padding));
  if (part.matches('tr')) {
    const row = inner.reduce((sum, width) => sum + width, 0);
    if (row <= WIDEST_ROW) return row;
    dropWidths(part);
    return 0;
  }
  const own = pixelsOf(style.width || (part.getAttribute('width') ?? ''));
  const line = style.whiteSpace === 'nowrap' ? part.textContent.trim().length * LETTER_PX : 0;
  const gaps = part.matches('td, th')
    ? [style.paddingLeft, style.paddingRight].map((gap) => (gap ? pixelsOf(gap) : padding))
    : [];
  return gaps.reduce((sum, gap) => sum + gap, Math.max(own, line, ...inner));
}

/** Removes a row, and shortens cells of the rows above that extend into it. */
export function removeRow(row: HTMLTableRowElement): void {
  let above = row.previousElementSibling as HTMLTableRowElement | null;
  for (let distance = 1; above && distance < 99; distance++) {
    for (const cell of above.cells) if (cell.rowSpan > distance) cell.rowSpan--;
    above = above.previousElementSibling as HTMLTableRowElement | null;
  }
  row.remove();
}

/** Prevents cells of a table from covering each other or pushing each other out of view. */
export function fitTables(root: HTMLElement): void {
  for (const part of root.querySelectorAll<HTMLTableSectionElement>('thead, tbody, tfoot')) {
    const rows = Array.from(part.rows);
    if (hasOverlap(rows))
      for (const cell of part.querySelectorAll('[rowspan]')) cell.removeAttribute('rowspan');
    rows.forEach(joinEmptyCells);
  }
  fitWidths(root);
}
