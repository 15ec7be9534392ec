import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { HEAD_HEIGHT, type RowLayout, type Rows } from './rows';

const ROWS_BEYOND_VIEW = 4;

interface InView {
  readonly scroller: RefObject<HTMLDivElement | null>;
  /** The element that contains the rendered rows. */
  readonly layer: RefObject<HTMLDivElement | null>;
  readonly layout: RowLayout;
  readonly rows: Rows;
  /** A new object means that rows have changed. */
  readonly source: unknown;
  readonly onView?: (first: number, last: number) => void;
}

/** The scroll position, relative to the first row in view. */
interface Anchor {
  readonly index: number;
  /** Index of the last row that is completely in view. */
  readonly last: number;
  /** Undefined while the row is being loaded. */
  readonly id?: string;
  readonly scrollTop: number;
  /** The part of the row above the visible area, as a fraction of its height. */
  readonly hidden: number;
}

/**
 * Determines which rows to render, and moves them when the user scrolls. They are in a `sticky` element, so that the browser does
 * not move them itself: fast scrolling would then show an empty area until the next rows are rendered.
 */
export function useRowsInView({ scroller, layer, layout, rows, source, onView }: InView) {
  const { count, idAt, indexOf } = rows;
  const [drawn, setDrawn] = useState({ first: 0, last: ROWS_BEYOND_VIEW });
  const anchor = useRef<Anchor>(undefined);
  /** The scroll position before the last change of the rows. */
  const before = useRef<Anchor>(undefined);
  const first = Math.min(drawn.first, Math.max(count - 1, 0));
  const last = Math.min(drawn.last, count - 1);

  function place(): void {
    if (!scroller.current || !layer.current) return;
    const { scrollTop, clientHeight } = scroller.current;
    // `clientHeight` does not include the horizontal scroll bar, so the rows end above it.
    scroller.current.style.setProperty('--view', `${clientHeight}px`);
    layer.current.style.transform = `translateY(${layout.topOf(first) - scrollTop}px)`;
    const top = layout.indexAt(scrollTop);
    const bottom = layout.indexAt(scrollTop + clientHeight - HEAD_HEIGHT);
    anchor.current = {
      index: top,
      last: layout.indexAt(scrollTop + clientHeight - HEAD_HEIGHT - layout.heightOf(bottom)),
      id: idAt(top),
      scrollTop,
      hidden: (scrollTop - layout.topOf(top)) / layout.heightOf(top),
    };
    const next = {
      first: Math.max(top - ROWS_BEYOND_VIEW, 0),
      last: bottom + ROWS_BEYOND_VIEW,
    };
    if (next.first !== drawn.first || next.last !== drawn.last) setDrawn(next);
  }

  // Keeps the same rows in view when rows are added or removed above them, or when the row height changes.
  useLayoutEffect(() => {
    const table = scroller.current;
    before.current = anchor.current;
    if (!table || !anchor.current || table.scrollTop === 0) return;
    const { index: place, id, scrollTop, hidden } = anchor.current;
    const now = id === undefined || idAt(place) === id ? place : indexOf(id);
    const index = now === -1 ? place : now;
    const shift = Math.round(layout.topOf(index) + hidden * layout.heightOf(index) - scrollTop);
    // Setting `scrollTop` stops smooth scrolling even if the value is the same, so it is only set if the rows have moved. The
    // stored `scrollTop` is used, because the browser has already reduced the current one if the list became shorter.
    if (shift !== 0) table.scrollTop = scrollTop + shift;
  }, [layout]);

  useLayoutEffect(place);

  const hasRows = count > 0;
  useLayoutEffect(() => {
    if (!scroller.current) return;
    const observer = new ResizeObserver(() => setDrawn((before) => ({ ...before })));
    observer.observe(scroller.current);
    return () => observer.disconnect();
  }, [scroller, hasRows]);

  useEffect(() => {
    // Reports row 0 for an empty list, too, because the list may have rows after the next request.
    onView?.(first, Math.max(first, last));
  }, [first, last, source, onView]);

  return {
    first,
    last,
    // Rendered at once, so that the next frame already shows the rows at the new position.
    onScroll: () => flushSync(place),
    /** Whether the row was in view before the last change of the rows. */
    wasInView: (index: number): boolean =>
      before.current !== undefined && index >= before.current.index && index <= before.current.last,
    /** Scrolls until the row is in view, but no further. */
    bringIntoView(index: number): void {
      const { scrollTop, clientHeight } = scroller.current!;
      const top = layout.topOf(index);
      const lowest = layout.topOf(index + 1) + HEAD_HEIGHT - clientHeight;
      scroller.current!.scrollTop = Math.min(Math.max(scrollTop, lowest), top);
    },
  };
}
