import { type ReactNode, useEffect, useRef, useState } from 'react';

const NEAR = '800px';

interface WhenNearProps {
  /** Approximate height of `children` in pixels. */
  readonly height: number;
  /** Approximate width in pixels; the whole line if left out. */
  readonly width?: number;
  /** Renders `children` at once. For content that is surely in view, which would flicker otherwise. */
  readonly isNear?: boolean;
  /** Element of the placeholder. */
  readonly component?: 'div' | 'li';
  readonly children: ReactNode;
}

/**
 * Renders `children` only when the user scrolls near them, because a conversation may have hundreds of letters, and a failed
 * batch as many notices.
 */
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
