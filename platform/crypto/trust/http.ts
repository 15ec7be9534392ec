/** Where a network service stands and how it is reached. */
export interface ServiceConnection {
  readonly url: string;
  /** `address` is "host:port", with or without "http://" before it. */
  readonly proxy?: { readonly address: string; readonly user?: string; readonly password?: string };
  /** The service's own Basic login. */
  readonly login?: { readonly user: string; readonly password: string };
  /** For the whole exchange, redirects included. */
  readonly timeoutMs?: number;
}

export interface HttpRequest extends ServiceConnection {
  /** With a body the request is a POST, without one a GET. */
  readonly body?: Uint8Array;
  readonly contentType?: string;
  readonly accept?: string;
  readonly maxBytes?: number;
}

/** Gives the body of a successful answer; anything else is a `HttpError`. */
export type SendRequest = (request: HttpRequest) => Promise<Uint8Array>;

export class HttpError extends Error {
  override name = 'HttpError';
}

export const sendRequest: SendRequest = () => Promise.reject(new HttpError('not yet'));
