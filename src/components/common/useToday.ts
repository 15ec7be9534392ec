import { useSyncExternalStore } from 'react';

const LOOK_EACH_MS = 20_000;
const today = (): string => new Date().toDateString();

function onLook(look: () => void): () => void {
  const timer = setInterval(look, LOOK_EACH_MS);
  return () => clearInterval(timer);
}

/** Returns the current date and renders the component again after midnight, even if the computer was asleep then. */
export const useToday = (): string => useSyncExternalStore(onLook, today);
