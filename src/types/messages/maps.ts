import type { ErrorMsg } from '../errors';

/** A map of messages: each name with its parameter and its result. */
type MessageMap<M> = { readonly [K in keyof M]: (params: never) => unknown };

export type Params<M extends MessageMap<M>, K extends keyof M> = Parameters<M[K]>[0];
export type Result<M extends MessageMap<M>, K extends keyof M> = ReturnType<M[K]>;

/** Empty if the message has no parameter, so that callers pass only the name. */
export type ParamsOf<M extends MessageMap<M>, K extends keyof M> =
  Parameters<M[K]> extends []
    ? []
    : undefined extends Params<M, K>
      ? [params?: Params<M, K>]
      : [params: Params<M, K>];

/** One handler for each message of the map. A missing or unknown handler is a compile error. */
export type Handlers<M extends MessageMap<M>> = {
  readonly [K in keyof M]: (params: Params<M, K>) => Result<M, K> | Promise<Result<M, K>>;
};

/** Response of a worker function: its result, errors, or both. */
export interface Answer<R> {
  readonly result?: R;
  readonly errorMsgs?: ErrorMsg[];
}

export type WorkerHandlers<M extends MessageMap<M>> = {
  readonly [K in keyof M]: (params: Params<M, K>) => Answer<Result<M, K>> | Promise<Answer<Result<M, K>>>;
};
