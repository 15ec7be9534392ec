const visits = new Map<string, AbortController>();

/**
 * Ends when the tab of the route is closed. A tab that is opened again later is another visit: what was begun for the first one
 * must neither be stored for it nor close it.
 */
export function tabSignal(route: string): AbortSignal {
  let visit = visits.get(route);
  if (!visit) visits.set(route, (visit = new AbortController()));
  return visit.signal;
}

export function endVisit(route: string): void {
  visits.get(route)?.abort();
  visits.delete(route);
}
