import { request as httpRequest, type ClientRequest, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { isIP, type Socket } from 'node:net';
import { connect as tlsConnect } from 'node:tls';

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

/** Its message reaches the user and names the host alone: addresses may carry logins and keys. */
export class HttpError extends Error {
  override name = 'HttpError';
}

const TIMEOUT_MS = 30_000;
const MAX_ANSWER_BYTES = 10 * 1024 * 1024;
const MAX_REDIRECTS = 5;

export const sendRequest: SendRequest = async (request) => {
  const { timeoutMs = TIMEOUT_MS } = request;
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(), timeoutMs);
  let url = webAddress(request.url);
  try {
    let next = { ...request };
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const answer = await exchange(url, next, timeout.signal);
      if (answer instanceof Uint8Array) return answer;
      const target = webAddress(answer.location, url);
      if (url.protocol === 'https:' && target.protocol !== 'https:') {
        throw new HttpError(`${url.host} перенаправляет с защищённого адреса на открытый`);
      }
      // A login is meant for the service that was named, not for wherever it points.
      if (target.origin !== url.origin) next = { ...next, login: undefined };
      if (answer.withoutBody) next = { ...next, body: undefined };
      url = target;
    }
    throw new HttpError(`${url.host} перенаправляет без конца`);
  } catch (error) {
    if (timeout.signal.aborted) {
      throw new HttpError(`${url.host} не отвечает ${timeoutMs / 1000} с`, { cause: error });
    }
    if (error instanceof HttpError) throw error;
    const reason = error instanceof Error ? error.message : String(error);
    throw new HttpError(`Нет связи с ${url.host}: ${reason}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
};

function webAddress(text: string, base?: URL): URL {
  let url: URL;
  try {
    url = new URL(text.trim(), base);
  } catch {
    throw new HttpError('Неверный адрес службы');
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new HttpError(`Адрес должен начинаться с http или https, а не с ${url.protocol}`);
  }
  return url;
}

type Redirect = { readonly location: string; readonly withoutBody: boolean };

async function exchange(url: URL, request: HttpRequest, signal: AbortSignal): Promise<Uint8Array | Redirect> {
  const { body, contentType, accept, login, maxBytes = MAX_ANSWER_BYTES } = request;
  const headers: Record<string, string> = { 'user-agent': 'crypto', connection: 'close' };
  if (accept) headers.accept = accept;
  if (login) headers.authorization = basic(login.user, login.password);
  if (body) headers['content-length'] = String(body.length);
  if (body && contentType) headers['content-type'] = contentType;

  const outgoing = await open(url, { method: body ? 'POST' : 'GET', headers, signal }, request.proxy);
  const incoming = await answerOf(outgoing, body);
  const { statusCode = 0 } = incoming;
  const { location } = incoming.headers;
  if (statusCode >= 300 && statusCode < 400 && location) {
    outgoing.destroy();
    return { location, withoutBody: statusCode === 303 };
  }
  if (statusCode < 200 || statusCode > 299) {
    outgoing.destroy();
    const who = statusCode === 407 ? 'Прокси-сервер' : url.host;
    throw new HttpError(`${who} отвечает: ${statusCode} ${incoming.statusMessage ?? ''}`.trim());
  }
  return readAnswer(incoming, maxBytes, url.host);
}

interface Outgoing {
  readonly method: string;
  readonly headers: Record<string, string>;
  readonly signal: AbortSignal;
}

/** The request on its way: straight, through a proxy, or through a tunnel of the proxy for https. */
async function open(url: URL, options: Outgoing, proxy: ServiceConnection['proxy']): Promise<ClientRequest> {
  if (!proxy?.address.trim()) {
    return (url.protocol === 'https:' ? httpsRequest : httpRequest)(url, { ...options, agent: false });
  }
  const gate = webAddress(
    /^https?:\/\//i.test(proxy.address.trim()) ? proxy.address : `http://${proxy.address}`,
  );
  const toGate = gate.protocol === 'https:' ? httpsRequest : httpRequest;
  const pass: Record<string, string> = proxy.user
    ? { 'proxy-authorization': basic(proxy.user, proxy.password ?? '') }
    : {};
  if (url.protocol === 'http:') {
    const path = `http://${url.host}${url.pathname}${url.search}`;
    const headers = { ...options.headers, ...pass, host: url.host };
    return toGate(gate, { ...options, path, headers, agent: false });
  }
  const target = `${url.hostname}:${url.port || 443}`;
  const tunnel = toGate(gate, {
    method: 'CONNECT',
    path: target,
    headers: { ...pass, host: target },
    signal: options.signal,
    agent: false,
  });
  const socket = await new Promise<Socket>((resolve, reject) => {
    tunnel.once('error', reject).once('connect', ({ statusCode, statusMessage }, opened: Socket) => {
      if (statusCode === 200) return resolve(opened);
      opened.destroy();
      reject(new HttpError(`Прокси-сервер отвечает: ${statusCode} ${statusMessage}`));
    });
    tunnel.end();
  });
  const host = url.hostname.replace(/^\[|\]$/g, '');
  const servername = isIP(host) ? undefined : host;
  // Without an agent, which would open a connection of its own.
  return httpsRequest(url, {
    ...options,
    createConnection: () => tlsConnect({ socket, host, servername }),
  });
}

const basic = (user: string, password: string): string =>
  `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;

const answerOf = (outgoing: ClientRequest, body: Uint8Array | undefined): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    outgoing.once('response', resolve).on('error', reject).end(body);
  });

async function readAnswer(incoming: IncomingMessage, maxBytes: number, host: string): Promise<Uint8Array> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of incoming as AsyncIterable<Buffer>) {
    length += part.length;
    // Leaving the loop ends the connection.
    if (length > maxBytes) throw new HttpError(`Ответ ${host} больше ${maxBytes} байт`);
    parts.push(part);
  }
  return new Uint8Array(Buffer.concat(parts));
}
