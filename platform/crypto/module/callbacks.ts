/** Called exactly once, when the work is done. `error` is the error message, or null on success. */
export type Callback<T = void> = (error: string | null, result?: T) => void;

const messageOf = (error: unknown): string => (error instanceof Error && error.message) || String(error);

/** Runs `work` and passes its result or error to the callback. Errors thrown by the callback itself are not handled. */
export function runWithCallback<T>(work: () => Promise<T> | T, callback: Callback<T>): void {
  void (async () => work())().then(
    (result) => callback(null, result),
    (error: unknown) => callback(messageOf(error)),
  );
}
