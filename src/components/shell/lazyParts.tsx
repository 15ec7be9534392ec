import { type ComponentType, createElement, Suspense, use } from 'react';

type Parts = typeof import('./lazyComponents');

let parts: Parts | undefined;
let loading: Promise<Parts> | undefined;

/** Loads the chunk with all lazy components, once. */
export const loadParts = (): Promise<Parts> =>
  (loading ??= import('./lazyComponents').then((loaded) => (parts = loaded)));

const waiting = new Set<unknown>();
export const isLazyPart = (component: unknown): boolean => waiting.has(component);

/**
 * Returns a component that renders nothing until its code is loaded. Leaving this code out of the first chunk speeds up the
 * first paint.
 */
export function lazyPart<K extends keyof Parts>(name: K): Parts[K] {
  const Part = (props: object) => createElement((parts ?? use(loadParts()))[name] as ComponentType, props);
  const Waiting = (props: object) => (
    <Suspense>
      <Part {...props} />
    </Suspense>
  );
  waiting.add(Waiting);
  return Waiting as Parts[K];
}
