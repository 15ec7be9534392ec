/**
 * The id of a call: the time in milliseconds, "-" and a whole number up to 10000.
 * Drawn again while a call with the same id is still open.
 */
export function generateCallId(isInUse: (id: string) => boolean = () => false): string {
  for (;;) {
    const id = `${Date.now()}-${Math.round(Math.random() * 10_000)}`;
    if (!isInUse(id)) return id;
  }
}
