import { useSyncExternalStore } from 'react';

const LOOK_EACH_MS = 20_000;
const today = (): string => new Date().toDateString();

function onLook(look: () => void): () => void {
  const timer = setInterval(look, LOOK_EACH_MS);
  return () => clearInterval(timer);
}

/** Whatever says "today" is drawn anew after midnight, also when the computer has slept through it. */
export const useToday = (): string => useSyncExternalStore(onLook, today);
