/** Called exactly once when the work is done: the error text, or exactly null on success, then the result. */
export type Callback<T = void> = (error: string | null, result?: T) => void;

const messageOf = (error: unknown): string => (error instanceof Error && error.message) || String(error);

/** Hands the outcome of `work` to the callback; an error thrown by the callback is the caller's own. */
export function report<T>(work: () => Promise<T> | T, callback: Callback<T>): void {
  void (async () => work())().then(
    (result) => callback(null, result),
    (error: unknown) => callback(messageOf(error)),
  );
}
