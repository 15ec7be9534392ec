/**
 * Returns an id for a call: the time in milliseconds, "-" and a random number up to 10000. Tries again if an open call has the
 * same id.
 */
export function generateCallId(isInUse: (id: string) => boolean = () => false): string {
  for (;;) {
    const id = `${Date.now()}-${Math.round(Math.random() * 10_000)}`;
    if (!isInUse(id)) return id;
  }
}
