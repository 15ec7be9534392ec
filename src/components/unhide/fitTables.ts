import { widthOf } from './keptSizes';
import { toPixels } from './toPixels';

/** Wider rows would take their last cells out of sight. */
const WIDEST_ROW = 800;
/** More of them in a row are made one, which takes no room. */
const MOST_EMPTY_CELLS = 20;

const spanOf = (cell: Element, name: 'colspan' | 'rowspan'): number => Number(cell.getAttribute(name)) || 1;

/** Whether two cells of a part of a table take the same place: browsers draw one over the other. */
function hasCovered(rows: readonly HTMLTableRowElement[]): boolean {
  const taken = new Set<string>();
  return rows.some((row, line) => {
    let column = 0;
    return Array.from(row.cells).some((cell) => {
      while (taken.has(`${line} ${column}`)) column++;
      const right = column + spanOf(cell, 'colspan');
      const bottom = Math.min(line + spanOf(cell, 'rowspan'), rows.length);
      for (; column < right; column++)
        for (let y = line; y < bottom; y++) {
          if (taken.has(`${y} ${column}`)) return true;
          taken.add(`${y} ${column}`);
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
        const columns = empty.reduce((sum, one) => sum + spanOf(one, 'colspan'), 0);
        empty[0]!.setAttribute('colspan', String(columns));
        for (const one of empty.slice(1)) one.remove();
      }
      empty = [];
    }
  }
}

function dropWidths(row: Element): void {
  for (const part of row.querySelectorAll<HTMLElement>('td, th, table, img')) {
    part.removeAttribute('width');
    for (const name of ['width', 'padding-left', 'padding-right']) part.style.removeProperty(name);
  }
}

/** How wide a part makes itself. Rows that are too wide lose what makes them so. */
function fitWidths(part: Element): number {
  const inner = Array.from(part.children, fitWidths);
  const { style } = part as HTMLElement;
  const gaps = (toPixels(style.paddingLeft, NaN) || 0) + (toPixels(style.paddingRight, NaN) || 0);
  if (!part.matches('tr')) return Math.max(widthOf(part as HTMLElement), ...inner) + gaps;
  const row = inner.reduce((sum, width) => sum + width, 0);
  if (row <= WIDEST_ROW) return row;
  dropWidths(part);
  return 0;
}

/** Lets no cell of a table cover another one, or push it out of sight. */
export function fitTables(root: Element): void {
  for (const part of root.querySelectorAll<HTMLTableSectionElement>('thead, tbody, tfoot')) {
    const rows = Array.from(part.rows);
    if (hasCovered(rows))
      for (const cell of part.querySelectorAll('[rowspan]')) cell.removeAttribute('rowspan');
    rows.forEach(joinEmptyCells);
  }
  fitWidths(root);
}
