import { request as httpRequest, type IncomingMessage } from 'node:http';
import { unescape } from 'node:querystring';
import type { Duplex } from 'node:stream';
import { webAddress } from './address';
import { bodyLength, readBody, saveBody, sendBody, type HttpBody } from './body';
import {
  basic,
  CONNECT_MS,
  openConnection,
  proxyLogin,
  wayTo,
  type HttpRoute,
  type Login,
} from './connection';
import { HttpError } from './HttpError';
import { RequestTimeout } from './RequestTimeout';
import { asksForAnother, isRedirect, redirected, type Step } from './redirect';

export interface HttpLimits {
  /** For the whole exchange, redirects included; without it the exchange may last as long as something moves. */
  readonly timeoutMs?: number;
  /** Until the server, and the proxy before it, can be spoken to. */
  readonly connectMs?: number;
  /** The server neither takes nor sends anything for this long; a minute, unless `timeoutMs` ends the wait. */
  readonly silenceMs?: number;
  readonly maxBytes?: number;
}

export interface HttpRequest extends HttpLimits, HttpRoute {
  readonly url: string;
  /** GET when it is missing. */
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Basic, in UTF-8. */
  readonly login?: Login;
  readonly body?: HttpBody;
  readonly followRedirects?: boolean;
  /** Nobody but the server that was asked may answer: a redirect to another one is an error. */
  readonly onlyAtOrigin?: boolean;
  /** Where a redirect would ask for something else in place of taking the body, it is the answer. */
  readonly keepsBody?: boolean;
  /** A moved service gets the POST again, where by custom it would be asked with GET. */
  readonly repeatPost?: boolean;
  /** The answer ends with its headers, and the server is not heard any further. */
  readonly headersOnly?: boolean;
  /** The status says all: the body is waited for a moment, so that the server can end, and nobody minds when it breaks off. */
  readonly statusOnly?: boolean;
  /** A new file takes the body when the status is one of success, so that it is never whole in memory; any other is not heard. */
  readonly saveTo?: string;
  readonly signal?: AbortSignal;
}

export interface HttpAnswer {
  /** Where the answer came from, after all redirects. */
  readonly url: string;
  readonly statusCode: number;
  readonly statusText: string;
  /** As "Name: value". */
  readonly headers: readonly string[];
  readonly body: Uint8Array;
}

const SILENCE_MS = 60_000;
const MOMENT_MS = 2000;
const MAX_BYTES = 512 * 1024 * 1024;
const MAX_REDIRECTS = 10;

/** One request and its answer, whatever the status; rejects with a `HttpError` when there is no answer. */
export async function exchange(request: HttpRequest): Promise<HttpAnswer> {
  const patience = new RequestTimeout(request.timeoutMs, request.signal);
  try {
    const url = webAddress(request.url);
    let step: Step = { url, request: { ...request, login: request.login ?? loginIn(url) } };
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const answer = await exchangeOnce(step, patience);
      const location = headerValue(answer, 'location');
      if (!request.followRedirects || !isRedirect(answer.statusCode) || !location) return answer;
      if (request.keepsBody && asksForAnother(answer.statusCode, request)) return answer;
      step = redirected(step, answer.statusCode, location);
    }
    throw new HttpError('redirect', `${step.url.host} перенаправляет без конца`);
  } catch (error) {
    throw patience.reasonFor(error);
  } finally {
    patience.end();
  }
}

export const isSuccess = (statusCode: number): boolean => statusCode >= 200 && statusCode <= 299;

/** All headers of this name (in small letters). */
export const headerValues = ({ headers }: Pick<HttpAnswer, 'headers'>, name: string): string[] =>
  headers
    .filter((line) => line.toLowerCase().startsWith(`${name}:`))
    .map((line) => line.slice(name.length + 1).trim());

/** The first of them. */
export const headerValue = (answer: Pick<HttpAnswer, 'headers'>, name: string): string | undefined =>
  headerValues(answer, name)[0];

const loginIn = ({ username, password }: URL): Login | undefined =>
  username ? { user: unescape(username), password: unescape(password) } : undefined;

async function exchangeOnce({ url, request }: Step, patience: RequestTimeout): Promise<HttpAnswer> {
  const { timeoutMs, connectMs = CONNECT_MS, silenceMs = timeoutMs ?? SILENCE_MS } = request;
  patience.waitFor(wayTo(url, request.proxy), connectMs);
  const connection = await openConnection(url, request, patience.signal);
  try {
    // To a protected server the proxy has only opened the way.
    patience.waitFor(wayTo(url, url.protocol === 'http:' ? request.proxy : undefined), silenceMs);
    const incoming = await answerTo({ url, request }, connection, patience.progress);
    const { statusCode = 0, statusMessage = '', rawHeaders } = incoming;
    if (request.statusOnly) patience.waitFor(url.host, MOMENT_MS);
    return {
      url: url.href,
      statusCode,
      statusText: statusMessage,
      headers: rawHeaders.flatMap((name, i) => (i % 2 === 0 ? [`${name}: ${rawHeaders[i + 1]}`] : [])),
      body: await bodyOf(incoming, request, patience.progress),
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
  const isUnheard = headersOnly || (followRedirects && isRedirect(statusCode));
  if (!isUnheard && !saveTo) {
    const body = readBody(incoming, maxBytes, onProgress);
    return statusOnly ? body.catch(() => new Uint8Array()) : body;
  }
  if (!isUnheard && saveTo && isSuccess(statusCode)) await saveBody(saveTo, incoming, maxBytes, onProgress);
  return new Uint8Array();
}

function answerTo(
  { url, request }: Step,
  connection: Duplex,
  onProgress: () => void,
): Promise<IncomingMessage> {
  const { method = 'GET', body, login, proxy } = request;
  // A proxy passes open requests on itself; to a protected server it has only opened the way.
  const isPassedOn = proxy && url.protocol === 'http:';
  const path = `${url.pathname}${url.search}`;
  const headers = new Headers({ ...request.headers });
  headers.set('host', url.host);
  headers.set('connection', 'close');
  if (body !== undefined) headers.set('content-length', String(bodyLength(body)));
  if (login) headers.set('authorization', basic(login));
  if (isPassedOn) Object.entries(proxyLogin(proxy)).forEach(([name, value]) => headers.set(name, value));

  return new Promise((resolve, reject) => {
    const outgoing = httpRequest({
      method,
      path: isPassedOn ? `http://${url.host}${path}` : path,
      headers: Object.fromEntries(headers),
      createConnection: () => connection,
    });
    const sent = sendBody(outgoing, body, onProgress);
    // A server may answer before it has taken everything. One that refuses takes no more; any other has to.
    outgoing.once('response', (incoming) => {
      if (isSuccess(incoming.statusCode ?? 0)) sent.then(() => resolve(incoming), reject);
      else resolve(incoming);
    });
    outgoing.on('error', reject);
    connection.once('close', () => reject(new Error('соединение прервано'))).on('error', reject);
    sent.catch(reject);
  });
}
