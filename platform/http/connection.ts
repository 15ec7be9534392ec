import { X509Certificate } from 'node:crypto';
import { request as httpRequest } from 'node:http';
import { connect as connectSocket, isIP, type LookupFunction, type Socket } from 'node:net';
import { addAbortSignal, type Duplex } from 'node:stream';
import {
  connect as connectTls,
  createSecureContext,
  rootCertificates,
  type ConnectionOptions,
  type SecureContext,
  type TLSSocket,
} from 'node:tls';
import { endpointOf, webAddress } from './address';
import { certificateFailure, connectionFailure, HttpError } from './HttpError';
import { RequestTimeout } from './RequestTimeout';
import { proxyRefusal } from './proxyRefusal';

export interface Login {
  readonly user: string;
  readonly password: string;
}

export interface Proxy extends Partial<Login> {
  /** "host:port", with or without "http://" before it. */
  readonly address: string;
}

export interface TlsServer {
  readonly host: string;
  readonly port: number;
  /** PEM texts. */
  readonly trustedRoots: readonly string[];
  /** PEM text. If set, exactly this certificate is accepted, whatever its issuer, host name and validity period. */
  readonly pinned?: string;
  readonly signal?: AbortSignal;
}

export interface HttpRoute {
  readonly proxy?: Proxy;
  /** CA certificates as PEM texts, trusted in addition to those built into Node.js. `openTls` gets only these. */
  readonly trustedRoots?: readonly string[];
  /**
   * PEM text of the only accepted certificate of the requested server. After a redirect to another
   * server, the usual check applies.
   */
  readonly pinned?: string;
  /** Replaces the system's DNS lookup. */
  readonly lookup?: LookupFunction;
  /** Opens all TLS connections instead of Node.js, for example with cipher suites that Node.js does not support. */
  readonly openTls?: (server: TlsServer) => Promise<Duplex>;
}

export const basicAuthorization = ({ user = '', password = '' }: Partial<Login>): string =>
  `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;

/** Opens the connection for a request to `url`, with TLS for https. */
export async function openConnection(url: URL, route: HttpRoute, signal: AbortSignal): Promise<Duplex> {
  const { trustedRoots = [], pinned, lookup } = route;
  if (url.protocol !== 'https:')
    return route.proxy ? openProxy(route.proxy, signal) : openSocket(url, signal, lookup);
  if (route.openTls) {
    if (route.proxy) {
      throw new HttpError('connection', `${url.host}: такое защищённое соединение через прокси невозможно`);
    }
    return addAbortSignal(signal, await route.openTls({ ...endpointOf(url), trustedRoots, pinned, signal }));
  }
  const socket = await openWayTo(url, route.proxy, signal, lookup);
  if (!pinned) return protect(socket, url, { secureContext: contextWith(trustedRoots) });
  const tls = await protect(socket, url, { rejectUnauthorized: false });
  if (tls.getPeerX509Certificate()?.raw.equals(new X509Certificate(pinned).raw)) return tls;
  tls.destroy();
  throw certificateFailure({ code: 'NOT_PINNED' }, url.host);
}

export interface ShownCertificates {
  /** PEM texts, the server's own certificate first. */
  readonly chain: readonly string[];
  /** Why the usual check rejects the certificates; undefined if it accepts them. */
  readonly refusal?: HttpError;
}

/**
 * Returns the certificates of a server and the result of the usual check, so that the user can decide whether to trust it. Sends
 * no request. Both results come from one connection, because the next one may reach another server.
 */
export async function examineServer(
  address: string,
  {
    proxy,
    connectMs = CONNECT_MS,
    trustedRoots = [],
  }: Pick<HttpRoute, 'proxy' | 'trustedRoots'> & { readonly connectMs?: number } = {},
): Promise<ShownCertificates> {
  const url = webAddress(address);
  if (url.protocol !== 'https:') throw new HttpError('certificate', `${url.host} не использует TLS`);
  const timeout = new RequestTimeout(undefined, undefined);
  try {
    timeout.waitFor(describeRoute(url, proxy), connectMs);
    const socket = await openWayTo(url, proxy, timeout.signal);
    const secureContext = contextWith(trustedRoots);
    const tls = await protect(socket, url, { rejectUnauthorized: false, secureContext });
    const chain = chainOf(tls);
    // At runtime, `authorizationError` is an error code, although its type is `Error`.
    const code = String(tls.authorizationError);
    const refusal = tls.authorized ? undefined : certificateFailure({ code, message: code }, url.host);
    tls.destroy();
    return { chain, ...(refusal && { refusal }) };
  } catch (error) {
    throw timeout.reasonFor(error);
  } finally {
    timeout.end();
  }
}

export const CONNECT_MS = 30_000;

function chainOf(tls: TLSSocket): string[] {
  const chain: string[] = [];
  let certificate = tls.getPeerCertificate(true);
  while (certificate?.raw) {
    const pem = new X509Certificate(certificate.raw).toString();
    // A root certificate is its own issuer.
    if (chain.includes(pem)) break;
    chain.push(pem);
    certificate = certificate.issuerCertificate;
  }
  return chain;
}

let known: { readonly roots: string; readonly context: SecureContext } | undefined;

/**
 * Returns a TLS context that trusts these root certificates and the built-in ones. The latest context is cached, because parsing
 * all built-in certificates takes 40 ms.
 */
export function contextWith(trustedRoots: readonly string[]): SecureContext | undefined {
  if (trustedRoots.length === 0) return undefined;
  const roots = trustedRoots.join('\n');
  if (known?.roots !== roots) {
    known = { roots, context: createSecureContext({ ca: [...rootCertificates, ...trustedRoots] }) };
  }
  return known.context;
}

function openSocket(url: URL, signal: AbortSignal, lookup?: LookupFunction): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = addAbortSignal(signal, connectSocket({ ...endpointOf(url), lookup }));
    socket.once('connect', () => resolve(socket)).on('error', reject);
  });
}

function protect(socket: Socket, url: URL, options: ConnectionOptions): Promise<TLSSocket> {
  const { host } = endpointOf(url);
  const servername = isIP(host) ? undefined : host;
  return new Promise((resolve, reject) => {
    const tls = connectTls({ socket, host, servername, ALPNProtocols: ['http/1.1'], ...options });
    tls.once('secureConnect', () => resolve(tls));
    tls.on('error', (error) => reject(tls.authorizationError ? certificateFailure(error, url.host) : error));
  });
}

function proxyAddress({ address }: Proxy): URL {
  const text = address.trim();
  try {
    return webAddress(/^https?:\/\//i.test(text) ? text : `http://${text}`);
  } catch {
    throw new HttpError('address', 'Неверный адрес прокси-сервера');
  }
}

/** Host name for timeout messages. It includes the proxy, because a timeout does not show which of the two is not responding. */
export const describeRoute = ({ host }: URL, proxy?: Proxy): string =>
  proxy ? `${host} через прокси-сервер ${proxyAddress(proxy).host}` : host;

async function openProxy(proxy: Proxy, signal: AbortSignal): Promise<Socket> {
  const url = proxyAddress(proxy);
  try {
    const socket = await openSocket(url, signal);
    return url.protocol === 'https:' ? await protect(socket, url, {}) : socket;
  } catch (error) {
    throw connectionFailure(error, `прокси-сервером ${url.host}`);
  }
}

/** Connects to the server directly, or through a proxy's CONNECT tunnel: the proxy then sees only host and port. */
async function openWayTo(
  url: URL,
  proxy: Proxy | undefined,
  signal: AbortSignal,
  lookup?: LookupFunction,
): Promise<Socket> {
  if (!proxy) return openSocket(url, signal, lookup);
  const gate = await openProxy(proxy, signal);
  const target = `${url.hostname}:${endpointOf(url).port}`;
  const headers = { host: target, ...proxyLogin(proxy) };
  return new Promise((resolve, reject) => {
    httpRequest({ method: 'CONNECT', path: target, headers, createConnection: () => gate })
      .once('error', reject)
      .once('connect', ({ statusCode, statusMessage, headers: answered }) => {
        if (statusCode === 200) return resolve(gate);
        gate.destroy();
        reject(proxyRefusal(`${statusCode} ${statusMessage}`, answered['proxy-authenticate']));
      })
      .end();
  });
}

export const proxyLogin = (proxy: Proxy): Record<string, string> =>
  proxy.user ? { 'proxy-authorization': basicAuthorization(proxy) } : {};
