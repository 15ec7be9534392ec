/*
 * Shows a long column by drawing a slice of the items between two empty blocks that keep the full
 * scroll height. `tops` turns heights into positions, and `look` finds the slice for the scroll
 * position, on scrolling and after each render.
 */
import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { PanelBody } from '../layout';

const BEYOND_VIEW = 5;

interface LongStackProps<Item> {
  readonly items: readonly Item[];
  readonly heightOf: (item: Item) => number;
  /** The returned element needs a `key`. */
  readonly draw: (item: Item) => ReactNode;
}

/** A scrolling column of items with different heights. Only the items in view are rendered. */
export function VirtualStack<Item>({ items, heightOf, draw }: LongStackProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const [drawn, setDrawn] = useState({ first: 0, last: BEYOND_VIEW });

  /** The top of each item in pixels, and the bottom of the last one. */
  const tops = useMemo(() => {
    const places = [0];
    for (const item of items) places.push(places.at(-1)! + heightOf(item));
    return places;
  }, [items, heightOf]);

  function look(): void {
    const { scrollTop, clientHeight } = scroller.current!;
    const behind = (place: number): number => {
      const index = tops.findIndex((top) => top > place);
      return index === -1 ? items.length : index;
    };
    // With 30 items of 100 px, scrolled to 1000 in a view of 500, `behind` gives 11 and 16, so the
    // slice runs from 5 up to but not including 21.
    const first = Math.max(behind(scrollTop) - 1 - BEYOND_VIEW, 0);
    const last = Math.min(behind(scrollTop + clientHeight) + BEYOND_VIEW, items.length);
    if (first !== drawn.first || last !== drawn.last) setDrawn({ first, last });
  }

  useLayoutEffect(look);
  useLayoutEffect(() => {
    // The copy forces a render, after which `look` measures with the current `tops`. Called from
    // here, it would keep those of the first render.
    const observer = new ResizeObserver(() => setDrawn((before) => ({ ...before })));
    observer.observe(scroller.current!);
    return () => observer.disconnect();
  }, []);

  // The list may have become shorter since `drawn` was set, and `tops` has no entry beyond
  // `items.length`.
  const first = Math.min(drawn.first, items.length);
  const last = Math.min(drawn.last, items.length);
  return (
    <PanelBody ref={scroller} onScroll={look} sx={{ bgcolor: 'background.paper' }}>
      <div style={{ height: tops[first] }} />
      {items.slice(first, last).map(draw)}
      <div style={{ height: tops.at(-1)! - tops[last]! }} />
    </PanelBody>
  );
}
