import { type ReactNode, useEffect, useRef, useState } from 'react';

const NEAR = '800px';

interface WhenNearProps {
  /** About the height of what will stand here. */
  readonly height: number;
  /** About its width; all of the line when left out. */
  readonly width?: number;
  /** It stands there at once: what is surely in view would flicker. */
  readonly isNear?: boolean;
  /** What keeps the place. */
  readonly component?: 'div' | 'li';
  readonly children: ReactNode;
}

/** Keeps a place free until it is scrolled to: a conversation can have hundreds of letters, a failed batch as many notices. */
export function LazyRender({
  height,
  width,
  isNear: isNearAtFirst = false,
  component: Place = 'div',
  children,
}: WhenNearProps) {
  const place = useRef<HTMLDivElement & HTMLLIElement>(null);
  const [isNear, setIsNear] = useState(isNearAtFirst);
  useEffect(() => {
    if (isNear || !place.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setIsNear(true),
      { scrollMargin: NEAR },
    );
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [isNear]);
  return isNear ? children : <Place ref={place} style={{ height, width }} />;
}
