import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { HEAD_HEIGHT, type RowLayout, type Rows } from './rows';

const ROWS_BEYOND_VIEW = 4;

interface InView {
  readonly scroller: RefObject<HTMLDivElement | null>;
  /** Holds the rows that are drawn. */
  readonly layer: RefObject<HTMLDivElement | null>;
  readonly layout: RowLayout;
  readonly rows: Rows;
  /** Another one tells that rows have changed. */
  readonly source: unknown;
  readonly onView?: (first: number, last: number) => void;
}

/** The first row in view. */
interface Anchor {
  readonly index: number;
  /** The last one of which all is in view. */
  readonly last: number;
  /** Nothing while it is being loaded. */
  readonly id?: string;
  readonly scrollTop: number;
  /** How much of it has been scrolled away, as a part of its height. */
  readonly hidden: number;
}

/**
 * Which rows have to be drawn. They stand in a frame that stays in place while the list is scrolled and are moved by
 * this code, so that no empty stretch can show, however fast the scrolling.
 */
export function useRowsInView({ scroller, layer, layout, rows, source, onView }: InView) {
  const { count, idAt, indexOf } = rows;
  const [drawn, setDrawn] = useState({ first: 0, last: ROWS_BEYOND_VIEW });
  const anchor = useRef<Anchor>(undefined);
  /** How the rows stood before they changed. */
  const before = useRef<Anchor>(undefined);
  const first = Math.min(drawn.first, Math.max(count - 1, 0));
  const last = Math.min(drawn.last, count - 1);

  function place(): void {
    if (!scroller.current || !layer.current) return;
    const { scrollTop, clientHeight } = scroller.current;
    // `clientHeight` leaves out the bar that scrolls to the side.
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

  // What is in view stays there when rows come or go above it, or when all become higher.
  useLayoutEffect(() => {
    const table = scroller.current;
    before.current = anchor.current;
    if (!table || !anchor.current || table.scrollTop === 0) return;
    const { index: place, id, scrollTop, hidden } = anchor.current;
    const now = id === undefined || idAt(place) === id ? place : indexOf(id);
    const index = now === -1 ? place : now;
    const shift = Math.round(layout.topOf(index) + hidden * layout.heightOf(index) - scrollTop);
    // Even the same value would stop a list that is still gliding. Where it stands by now says nothing: a list that has become
    // shorter has been moved up already.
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
    // Of an empty list the first row: there may be one by now.
    onView?.(first, Math.max(first, last));
  }, [first, last, source, onView]);

  return {
    first,
    last,
    // Drawn at once: the next picture shows the list where it has been scrolled to.
    onScroll: () => flushSync(place),
    /** Whether the row could be seen before the last change of the rows. */
    wasInView: (index: number): boolean =>
      before.current !== undefined && index >= before.current.index && index <= before.current.last,
    /** Scrolls no further than needed. */
    bringIntoView(index: number): void {
      const { scrollTop, clientHeight } = scroller.current!;
      const top = layout.topOf(index);
      const lowest = layout.topOf(index + 1) + HEAD_HEIGHT - clientHeight;
      scroller.current!.scrollTop = Math.min(Math.max(scrollTop, lowest), top);
    },
  };
}
