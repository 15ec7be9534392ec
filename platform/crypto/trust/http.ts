import type { HttpRoute, Login } from '../../http/connection';
import { exchange } from '../../http/exchange';
import { HttpError } from '../../http/HttpError';

/** Where a network service stands and how it is reached. */
export interface ServiceConnection extends Pick<HttpRoute, 'proxy' | 'lookup'> {
  readonly url: string;
  /** The service's own Basic login. */
  readonly login?: Login;
  /** For the whole exchange, redirects included. */
  readonly timeoutMs?: number;
}

export interface ServiceRequest extends ServiceConnection {
  /** With a body the request is a POST, without one a GET. */
  readonly body?: Uint8Array;
  readonly contentType?: string;
  readonly accept?: string;
  readonly maxBytes?: number;
  readonly signal?: AbortSignal;
}

/** Gives the body of a successful answer; anything else is a `HttpError`. */
export type SendRequest = (request: ServiceRequest) => Promise<Uint8Array>;

const TIMEOUT_MS = 30_000;
const MAX_ANSWER_BYTES = 10 * 1024 * 1024;

export const sendRequest: SendRequest = async (request) => {
  const { contentType, accept, timeoutMs = TIMEOUT_MS, maxBytes = MAX_ANSWER_BYTES } = request;
  const { url, statusCode, statusText, body } = await exchange({
    ...request,
    timeoutMs,
    maxBytes,
    method: request.body ? 'POST' : 'GET',
    headers: {
      'user-agent': 'crypto',
      ...(accept && { accept }),
      ...(contentType && { 'content-type': contentType }),
    },
    followRedirects: true,
    repeatPost: true,
  });
  if (statusCode >= 200 && statusCode <= 299) return body;
  const who = statusCode === 407 ? 'Прокси-сервер' : new URL(url).host;
  throw new HttpError('status', `${who} отвечает: ${statusCode} ${statusText}`.trim());
};
