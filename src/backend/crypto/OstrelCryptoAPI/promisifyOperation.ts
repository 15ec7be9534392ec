import { failure } from '../../failure';

/** The end of a module operation: an error text, or exactly null, then the result. */
type Completion<T> = (error: string | null, result?: T) => void;

interface CallRecord {
  /** Names the file or certificate concerned; the callers add service and operation. */
  readonly title: string;
  readonly call: string;
}

/** Turns a module operation with a callback into a promise that rejects with an error record. */
export const promisifyOperation = <T = void>(
  { title, call }: CallRecord,
  start: (callback: Completion<T>) => void,
): Promise<T> =>
  new Promise((resolve, reject) => {
    start((error, result) =>
      error === null ? resolve(result as T) : reject(failure({ title, text: `${call}: ${error}` })),
    );
  });
