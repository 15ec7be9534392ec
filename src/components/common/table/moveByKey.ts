import type { Rows } from './rows';

/** What a key does: it moves the keyboard cursor to another row, or opens or closes the current one. */
export type KeyMove = { readonly to: number } | { readonly isOpen: boolean };

export function moveByKey(key: string, active: number, page: number, rows: Rows): KeyMove | undefined {
  const last = rows.count - 1;
  const wanted = {
    ArrowDown: active + 1,
    ArrowUp: active - 1,
    PageDown: active + page,
    PageUp: active - page,
    Home: 0,
    End: last,
  }[key];
  if (wanted !== undefined) {
    const to = Math.min(Math.max(wanted, 0), last);
    return { to: passHeadings(to, key === 'End' || to < active ? -1 : 1, rows) ?? Math.max(active, 0) };
  }
  if (key === 'ArrowRight') {
    if (rows.isOpen(active) === false) return { isOpen: true };
    return rows.endOf(active) > active + 1 ? { to: active + 1 } : undefined;
  }
  if (key === 'ArrowLeft') {
    if (rows.isOpen(active)) return { isOpen: false };
    let outer = active;
    while (outer >= 0 && rows.levelAt(outer) >= rows.levelAt(active)) outer--;
    return outer === -1 ? undefined : { to: outer };
  }
  return undefined;
}

/** Returns the nearest row from `index` on that is not a heading; undefined if there is none in this direction. */
function passHeadings(index: number, step: number, rows: Rows): number | undefined {
  while (index >= 0 && index < rows.count && rows.isHeading(index)) index += step;
  return index >= 0 && index < rows.count ? index : undefined;
}
