import { failure } from '../../failure';

/** Callback of the crypto module. `error` is null on success, otherwise the error text. */
type Completion<T> = (error: string | null, result?: T) => void;

interface CallRecord {
  /** Error title for the user. It names the file or certificate. */
  readonly title: string;
  readonly call: string;
}

/** Turns an operation with a callback into a promise that rejects with an error record. */
export const promisifyOperation = <T = void>(
  { title, call }: CallRecord,
  start: (callback: Completion<T>) => void,
): Promise<T> =>
  new Promise((resolve, reject) => {
    start((error, result) =>
      error === null ? resolve(result as T) : reject(failure({ title, text: `${call}: ${error}` })),
    );
  });
