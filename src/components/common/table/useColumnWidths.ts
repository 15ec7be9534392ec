/*
 * Keeps the column widths of a list in `localStorage`: stored widths are read when the key
 * changes, and widths set since then take precedence over them.
 */
import { useMemo, useState } from 'react';
import type { ColumnWidths } from './column';

/** What the user made of the columns of one list, also after a restart. */
export function useColumnWidths(list: string): [ColumnWidths, (widths: ColumnWidths) => void] {
  const key = `columns:${list}`;
  const [changed, setChanged] = useState<Readonly<Record<string, ColumnWidths>>>({});
  const stored = useMemo(() => read(key), [key]);
  return [
    changed[key] ?? stored,
    (widths) => {
      setChanged({ ...changed, [key]: widths });
      localStorage.setItem(key, JSON.stringify(widths));
    },
  ];
}

function read(key: string): ColumnWidths {
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? '{}') as Record<string, unknown>;
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, number] => Number(entry[1]) > 0),
    );
  } catch {
    // Malformed JSON, a stored `null` or a blocked `localStorage` ends here, so the list starts
    // without widths instead of failing to render.
    return {};
  }
}
