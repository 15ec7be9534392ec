import { type ComponentType, createElement, Suspense, use } from 'react';

type Parts = typeof import('./laterParts');

let parts: Parts | undefined;
let loading: Promise<Parts> | undefined;

/** Loads everything that was left for later. */
export const loadParts = (): Promise<Parts> =>
  (loading ??= import('./laterParts').then((loaded) => (parts = loaded)));

const waiting = new Set<unknown>();
export const isForLater = (component: unknown): boolean => waiting.has(component);

/** A part of the window whose code comes while the first picture is drawn: without it, that picture comes sooner. */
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
