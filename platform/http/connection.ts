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

/** Whom a protected connection goes to, and by what the server is known. */
export interface TlsServer {
  readonly host: string;
  readonly port: number;
  /** PEM texts. */
  readonly trustedRoots: readonly string[];
  /** PEM text of the one certificate that is accepted, whoever issued it and for whatever name or time. */
  readonly pinned?: string;
  readonly signal?: AbortSignal;
}

/** How a server is reached. */
export interface HttpRoute {
  readonly proxy?: Proxy;
  /** PEM texts trusted besides the well-known authorities. */
  readonly trustedRoots?: readonly string[];
  /** Of the server that the request names; where a redirect leads elsewhere, the usual check holds. */
  readonly pinned?: string;
  /** Finds the address of a server's name in place of the system's usual way. */
  readonly lookup?: LookupFunction;
  /** Opens protected connections in place of ordinary TLS, which is then never used. */
  readonly openTls?: (server: TlsServer) => Promise<Duplex>;
}

export const basic = ({ user = '', password = '' }: Partial<Login>): string =>
  `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;

/** A connection on which the request can be written: protected, when its address asks for that. */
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

/** Whom a server has shown itself to be. */
export interface ShownCertificates {
  /** As PEM, its own first. */
  readonly chain: readonly string[];
  /** Why the usual check refuses them. */
  readonly refusal?: HttpError;
}

/**
 * The certificates that a server shows, whoever issued them, and what the usual check says, so that the user can be asked.
 * Both come from one connection: the next may lead to somebody else. No request is sent.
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
  const patience = new RequestTimeout(undefined, undefined);
  try {
    patience.waitFor(wayTo(url, proxy), connectMs);
    const socket = await openWayTo(url, proxy, patience.signal);
    const secureContext = contextWith(trustedRoots);
    const tls = await protect(socket, url, { rejectUnauthorized: false, secureContext });
    const chain = chainOf(tls);
    // Node.js gives the code alone, whatever its types say.
    const code = String(tls.authorizationError);
    const refusal = tls.authorized ? undefined : certificateFailure({ code, message: code }, url.host);
    tls.destroy();
    return { chain, ...(refusal && { refusal }) };
  } catch (error) {
    throw patience.reasonFor(error);
  } finally {
    patience.end();
  }
}

export const CONNECT_MS = 30_000;

function chainOf(tls: TLSSocket): string[] {
  const chain: string[] = [];
  let certificate = tls.getPeerCertificate(true);
  while (certificate?.raw) {
    const pem = new X509Certificate(certificate.raw).toString();
    // A root names itself as its issuer.
    if (chain.includes(pem)) break;
    chain.push(pem);
    certificate = certificate.issuerCertificate;
  }
  return chain;
}

let known: { readonly roots: string; readonly context: SecureContext } | undefined;

/** Kept for the next connection: reading all well-known authorities takes 40 ms. */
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

/** Whom a connection is waited for: with a proxy nobody can tell which of the two is silent. */
export const wayTo = ({ host }: URL, proxy?: Proxy): string =>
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

/** Straight to the server, or to it through the proxy, which then sees nothing but its address. */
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
  proxy.user ? { 'proxy-authorization': basic(proxy) } : {};
