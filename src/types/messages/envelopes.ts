import type { ErrorMsg } from '../errors';

/** A call of a worker function, by name; the main process carries it unchanged. */
export interface BackendCall {
  readonly functionName: string;
  readonly params?: unknown;
  readonly callId: string;
  /** True on the main process's own calls; no receiver acts on it. */
  readonly returnToMain?: boolean;
  /** True on the user's answer to a worker that waits for it under the id `callId`. */
  readonly targeted?: boolean;
}

export interface BackendCallResult {
  readonly functionName: string;
  readonly callId: string;
  result?: unknown;
  /** Present and non-empty only on failure. */
  errorMsgs?: ErrorMsg[];
}

/** What a worker sends to the main process. */
export type WorkerMessage =
  | { readonly type: 'result'; readonly result: BackendCallResult }
  | { readonly type: 'commonPush'; readonly functionName: string; readonly data?: unknown }
  | { readonly type: 'channelPush'; readonly channelName: string; readonly data?: unknown }
  | { readonly type: 'mainRequest'; readonly functionName: string; readonly data?: unknown };

/** A request of a page under an id of its own, and its one answer. */
export interface PageRequest {
  readonly id: string;
  readonly params?: unknown;
}

export type PageReply = { readonly result?: unknown } | { readonly errorMsgs: ErrorMsg[] };

/** Stems of the names under which a page hears the answer to one request or call. */
export const replyName = (request: string, id: string): string => `${request}::${id}`;
export const workerReplyName = (functionName: string, callId: string): string =>
  `workerReply::${functionName}${callId}`;

/** The name under which a page calls the workers, and the one on which it hears their common pushes. */
export const WORKER_CALL = 'workerCall';
export const COMMON_PUSH = 'rendererApiCall';
