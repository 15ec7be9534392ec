import type { ErrorMsg } from '../errors';

/** Any map of messages: the name, what it takes and what comes back. */
type MessageMap<M> = { readonly [K in keyof M]: (params: never) => unknown };

export type Params<M extends MessageMap<M>, K extends keyof M> = Parameters<M[K]>[0];
export type Result<M extends MessageMap<M>, K extends keyof M> = ReturnType<M[K]>;

/** Left out where the message takes nothing, so that callers write only the name. */
export type ParamsOf<M extends MessageMap<M>, K extends keyof M> =
  Parameters<M[K]> extends []
    ? []
    : undefined extends Params<M, K>
      ? [params?: Params<M, K>]
      : [params: Params<M, K>];

/** One handler for each message of the map: a missing or surplus one does not compile. */
export type Handlers<M extends MessageMap<M>> = {
  readonly [K in keyof M]: (params: Params<M, K>) => Result<M, K> | Promise<Result<M, K>>;
};

/** What a worker function answers with: its result, the failures, or both. */
export interface Answer<R> {
  readonly result?: R;
  readonly errorMsgs?: ErrorMsg[];
}

export type WorkerHandlers<M extends MessageMap<M>> = {
  readonly [K in keyof M]: (params: Params<M, K>) => Answer<Result<M, K>> | Promise<Answer<Result<M, K>>>;
};
