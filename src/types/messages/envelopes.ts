import type { ErrorMsg } from '../errors';

/** A call of a worker function. The main process passes it on unchanged. */
export interface BackendCall {
  readonly functionName: string;
  readonly params?: unknown;
  readonly callId: string;
  /** True for calls by the main process itself. For information only: no code reads it. */
  readonly returnToMain?: boolean;
  /** True for the user's answer to a question from a worker. `callId` identifies the question. */
  readonly targeted?: boolean;
}

export interface BackendCallResult {
  readonly functionName: string;
  readonly callId: string;
  result?: unknown;
  /** Undefined or empty if the call succeeded. */
  errorMsgs?: ErrorMsg[];
}

/** Messages from a worker to the main process. */
export type WorkerMessage =
  | { readonly type: 'result'; readonly result: BackendCallResult }
  | { readonly type: 'commonPush'; readonly functionName: string; readonly data?: unknown }
  | { readonly type: 'channelPush'; readonly channelName: string; readonly data?: unknown }
  | { readonly type: 'mainRequest'; readonly functionName: string; readonly data?: unknown };

/** A request from a page. The response is a `PageReply`, sent on the channel `replyName(request, id)`. */
export interface PageRequest {
  readonly id: string;
  readonly params?: unknown;
}

export type PageReply = { readonly result?: unknown } | { readonly errorMsgs: ErrorMsg[] };

/** Names of the channels on which a page receives the response to one request, or to one worker call. */
export const replyName = (request: string, id: string): string => `${request}::${id}`;
export const workerReplyName = (functionName: string, callId: string): string =>
  `workerReply::${functionName}${callId}`;

/** Channel on which a page calls the workers, and channel on which it receives their `CommonPushes`. */
export const WORKER_CALL = 'workerCall';
export const COMMON_PUSH = 'rendererApiCall';
