const visits = new Map<string, AbortController>();

/**
 * Returns a signal that is aborted when the tab is closed. If the tab is opened again, it gets a new signal, so that work for the
 * closed tab cannot store anything in the new one or close it.
 */
export function tabSignal(route: string): AbortSignal {
  let visit = visits.get(route);
  if (!visit) visits.set(route, (visit = new AbortController()));
  return visit.signal;
}

export function abortTabSignal(route: string): void {
  visits.get(route)?.abort();
  visits.delete(route);
}
