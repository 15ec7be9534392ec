import { request as httpRequest, type IncomingMessage } from 'node:http';
import { unescape } from 'node:querystring';
import type { Duplex } from 'node:stream';
import { webAddress } from './address';
import { bodyLength, readBody, saveBody, sendBody, type HttpBody } from './body';
import {
  basicAuthorization,
  CONNECT_MS,
  openConnection,
  proxyLogin,
  describeRoute,
  type HttpRoute,
  type Login,
} from './connection';
import { HttpError } from './HttpError';
import { RequestTimeout } from './RequestTimeout';
import { followsWithGet, isRedirect, redirected, type Step } from './redirect';

export interface HttpLimits {
  /** Limit for the whole exchange with its redirects. Without it, an exchange may take any time while data flows. */
  readonly timeoutMs?: number;
  /** Limit for connecting to the server, including proxy and TLS handshake. */
  readonly connectMs?: number;
  /** Limit for the time without any data sent or received. Default: `timeoutMs`, or else one minute. */
  readonly silenceMs?: number;
  readonly maxBytes?: number;
}

export interface HttpRequest extends HttpLimits, HttpRoute {
  readonly url: string;
  /** Default: GET. */
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as Basic authentication, in UTF-8. */
  readonly login?: Login;
  readonly body?: HttpBody;
  readonly followRedirects?: boolean;
  /** Rejects if a redirect leads to another server. */
  readonly onlyAtOrigin?: boolean;
  /** Returns a redirect as the answer if following it would turn the request into a GET without the body. */
  readonly keepsBody?: boolean;
  /** Repeats a POST with its body after a 301 or 302 redirect. Otherwise a GET without the body follows, as in browsers. */
  readonly repeatPost?: boolean;
  /** Closes the connection after the headers; `body` is empty. */
  readonly headersOnly?: boolean;
  /**
   * For callers that need only the status. The body is still read, so that the server can finish, but an error or two seconds of
   * silence while reading it do not count as a failure.
   */
  readonly statusOnly?: boolean;
  /**
   * Path of a new file for the body, so that it is never whole in memory. If the status is not 2xx,
   * there is no file and the body is not read.
   */
  readonly saveTo?: string;
  readonly signal?: AbortSignal;
}

export interface HttpAnswer {
  /** URL of the answer, after all redirects. */
  readonly url: string;
  readonly statusCode: number;
  readonly statusText: string;
  /** Each one as "Name: value". */
  readonly headers: readonly string[];
  readonly body: Uint8Array;
}

const SILENCE_MS = 60_000;
const MOMENT_MS = 2000;
const MAX_BYTES = 512 * 1024 * 1024;
const MAX_REDIRECTS = 10;

/**
 * Sends a request and returns the answer, whatever its status. If there is none, rejects with an `HttpError`, or with the reason
 * of `signal` if the caller has aborted.
 */
export async function exchange(request: HttpRequest): Promise<HttpAnswer> {
  const timeout = new RequestTimeout(request.timeoutMs, request.signal);
  try {
    const url = webAddress(request.url);
    let step: Step = { url, request: { ...request, login: request.login ?? loginIn(url) } };
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const answer = await exchangeOnce(step, timeout);
      const location = headerValue(answer, 'location');
      if (!request.followRedirects || !isRedirect(answer.statusCode) || !location) return answer;
      if (request.keepsBody && followsWithGet(answer.statusCode, request)) return answer;
      step = redirected(step, answer.statusCode, location);
    }
    throw new HttpError('redirect', `${step.url.host} перенаправляет без конца`);
  } catch (error) {
    throw timeout.reasonFor(error);
  } finally {
    timeout.end();
  }
}

export const isSuccess = (statusCode: number): boolean => statusCode >= 200 && statusCode <= 299;

/** Returns all values of a header; `name` is in lower case. */
export const headerValues = ({ headers }: Pick<HttpAnswer, 'headers'>, name: string): string[] =>
  headers
    .filter((line) => line.toLowerCase().startsWith(`${name}:`))
    .map((line) => line.slice(name.length + 1).trim());

/** Returns the first value of a header; `name` is in lower case. */
export const headerValue = (answer: Pick<HttpAnswer, 'headers'>, name: string): string | undefined =>
  headerValues(answer, name)[0];

const loginIn = ({ username, password }: URL): Login | undefined =>
  username ? { user: unescape(username), password: unescape(password) } : undefined;

async function exchangeOnce({ url, request }: Step, timeout: RequestTimeout): Promise<HttpAnswer> {
  const { timeoutMs, connectMs = CONNECT_MS, silenceMs = timeoutMs ?? SILENCE_MS } = request;
  timeout.waitFor(describeRoute(url, request.proxy), connectMs);
  const connection = await openConnection(url, request, timeout.signal);
  try {
    // With https, the proxy is only a tunnel: if no answer comes, the error message names only the server.
    timeout.waitFor(describeRoute(url, url.protocol === 'http:' ? request.proxy : undefined), silenceMs);
    const incoming = await sendRequest({ url, request }, connection, timeout.progress);
    const { statusCode = 0, statusMessage = '', rawHeaders } = incoming;
    if (request.statusOnly) timeout.waitFor(url.host, MOMENT_MS);
    return {
      url: url.href,
      statusCode,
      statusText: statusMessage,
      headers: rawHeaders.flatMap((name, i) => (i % 2 === 0 ? [`${name}: ${rawHeaders[i + 1]}`] : [])),
      body: await bodyOf(incoming, request, timeout.progress),
    };
  } finally {
    connection.destroy();
  }
}

async function bodyOf(
  incoming: IncomingMessage,
  { headersOnly, statusOnly, followRedirects, saveTo, maxBytes = MAX_BYTES }: HttpRequest,
  onProgress: () => void,
): Promise<Uint8Array> {
  const { statusCode = 0 } = incoming;
  const skipsBody = headersOnly || (followRedirects && isRedirect(statusCode));
  if (!skipsBody && !saveTo) {
    const body = readBody(incoming, maxBytes, onProgress);
    return statusOnly ? body.catch(() => new Uint8Array()) : body;
  }
  if (!skipsBody && saveTo && isSuccess(statusCode)) await saveBody(saveTo, incoming, maxBytes, onProgress);
  return new Uint8Array();
}

function sendRequest(
  { url, request }: Step,
  connection: Duplex,
  onProgress: () => void,
): Promise<IncomingMessage> {
  const { method = 'GET', body, login, proxy } = request;
  // An http request goes to the proxy, which forwards it. With https, the proxy is only a tunnel to the server.
  const isPassedOn = proxy && url.protocol === 'http:';
  const path = `${url.pathname}${url.search}`;
  const headers = new Headers({ ...request.headers });
  headers.set('host', url.host);
  headers.set('connection', 'close');
  if (body !== undefined) headers.set('content-length', String(bodyLength(body)));
  if (login) headers.set('authorization', basicAuthorization(login));
  if (isPassedOn) Object.entries(proxyLogin(proxy)).forEach(([name, value]) => headers.set(name, value));

  return new Promise((resolve, reject) => {
    const outgoing = httpRequest({
      method,
      path: isPassedOn ? `http://${url.host}${path}` : path,
      headers: Object.fromEntries(headers),
      createConnection: () => connection,
    });
    const sent = sendBody(outgoing, body, onProgress);
    // A server may answer before it has read the whole body. After an error status, it need not read the
    // rest; a success only counts once everything is sent.
    outgoing.once('response', (incoming) => {
      if (isSuccess(incoming.statusCode ?? 0)) sent.then(() => resolve(incoming), reject);
      else resolve(incoming);
    });
    outgoing.on('error', reject);
    connection.once('close', () => reject(new Error('соединение прервано'))).on('error', reject);
    sent.catch(reject);
  });
}
