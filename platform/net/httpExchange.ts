import { request as httpRequest, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import type { Duplex } from 'node:stream';
import { rootCertificates, type TLSSocket } from 'node:tls';
import { openZodeTunnel, readZodeChain } from './zodeTunnel';

export interface HttpExchange {
  readonly url: string;
  readonly method?: 'GET' | 'POST';
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: Uint8Array | string;
  /** For the whole exchange, redirects included. */
  readonly timeoutMs?: number;
  readonly maxBytes?: number;
  readonly followRedirects?: boolean;
  /** TLS with the national suites alone; never ordinary TLS in its place. */
  readonly strictZode?: boolean;
  /** PEM texts trusted besides the well-known authorities. */
  readonly trustedRoots?: readonly string[];
  readonly withCertificates?: boolean;
}

export interface HttpAnswer {
  readonly statusCode: number;
  /** As "Name: value". */
  readonly headers: readonly string[];
  readonly body: Uint8Array;
  /** When asked for: the server's certificates as PEM, its own first. */
  readonly certificates: readonly string[];
}

/** The server takes or sends nothing for this long: it is gone. */
const IDLE_MS = 60_000;
const MAX_BYTES = 512 * 1024 * 1024;
const MAX_REDIRECTS = 10;

/**
 * One request and its answer, whatever the status; rejects only when there is no answer, and with a `RangeError` when
 * it is too large.
 */
export async function exchange(request: HttpExchange): Promise<HttpAnswer> {
  const timeout = request.timeoutMs ? AbortSignal.timeout(request.timeoutMs) : undefined;
  let url = new URL(request.url);
  let current = request;
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (url.protocol !== 'https:' && url.protocol !== 'http:') {
      throw new Error(`An address with http or https expected, got ${url.protocol}`);
    }
    const answer = await exchangeOnce(url, current, timeout);
    const target = redirectOf(answer);
    if (!request.followRedirects || !target) return answer;
    const next = new URL(target, url);
    if (url.protocol === 'https:' && next.protocol !== 'https:') {
      throw new Error(`${url.host} leads from a protected address to an open one`);
    }
    if ([301, 302, 303].includes(answer.statusCode)) current = withoutBody(current);
    url = next;
  }
  throw new Error(`${url.host} redirects without end`);
}

/**
 * RFC 9110, 15.4: after these redirects the body is not sent again. A server would wait for it as long as a header
 * announces it.
 */
const withoutBody = ({ headers = {}, ...request }: HttpExchange): HttpExchange => ({
  ...request,
  method: 'GET',
  body: undefined,
  headers: Object.fromEntries(Object.entries(headers).filter(([name]) => !/^content-/i.test(name))),
});

function redirectOf({ statusCode, headers }: HttpAnswer): string | undefined {
  if (![301, 302, 303, 307, 308].includes(statusCode)) return undefined;
  return headers
    .find((line) => /^location:/i.test(line))
    ?.slice('location:'.length)
    .trim();
}

async function exchangeOnce(url: URL, request: HttpExchange, signal?: AbortSignal): Promise<HttpAnswer> {
  const isTls = url.protocol === 'https:';
  const isTunnel = isTls && !!request.strictZode;
  const server = {
    host: url.hostname,
    port: Number(url.port || 443),
    trustedRoots: request.trustedRoots ?? [],
  };
  const tunnel: Duplex | undefined = isTunnel ? await openZodeTunnel(server) : undefined;
  try {
    const isOrdinaryTls = isTls && !isTunnel;
    const send = isOrdinaryTls ? httpsRequest : httpRequest;
    // Inside the tunnel the request itself is a plain one.
    const outgoing = send(isTunnel ? url.href.replace(/^https:/, 'http:') : url.href, {
      method: request.method ?? 'GET',
      headers: { ...request.headers, host: url.host, connection: 'close' },
      signal,
      timeout: IDLE_MS,
      ...(isOrdinaryTls && { ca: [...rootCertificates, ...(request.trustedRoots ?? [])] }),
      // An agent would open a connection of its own.
      ...(tunnel ? { createConnection: () => tunnel } : { agent: false }),
    });
    outgoing.on('timeout', () => outgoing.destroy(new Error(`${url.host} does not answer`)));
    const incoming = await new Promise<IncomingMessage>((resolve, reject) => {
      outgoing.once('response', resolve).once('error', reject);
      tunnel?.once('error', reject);
      outgoing.end(request.body);
    });
    const ordinaryChain = request.withCertificates && !isTunnel ? chainOf(incoming) : [];
    const body = await readBody(incoming, request.maxBytes ?? MAX_BYTES, url.host);
    // The chain is read over a second connection, and some servers take one at a time.
    tunnel?.destroy();
    return {
      statusCode: incoming.statusCode ?? 0,
      headers: pairs(incoming.rawHeaders).map(([name, value]) => `${name}: ${value}`),
      body,
      certificates: request.withCertificates && isTunnel ? await readZodeChain(server) : ordinaryChain,
    };
  } finally {
    tunnel?.destroy();
  }
}

const pairs = (list: readonly string[]): [string, string][] =>
  list.flatMap((name, index) => (index % 2 === 0 ? [[name, list[index + 1] ?? ''] as [string, string]] : []));

function chainOf(incoming: IncomingMessage): string[] {
  const socket = incoming.socket as Partial<TLSSocket>;
  const chain: string[] = [];
  let certificate = socket.getPeerCertificate?.(true);
  while (certificate?.raw) {
    const pem = toPem(certificate.raw);
    // The root names itself as its issuer.
    if (chain.includes(pem)) break;
    chain.push(pem);
    certificate = certificate.issuerCertificate;
  }
  return chain;
}

const toPem = (der: Buffer): string =>
  `-----BEGIN CERTIFICATE-----\n${der.toString('base64').replace(/.{1,64}/g, '$&\n')}-----END CERTIFICATE-----\n`;

async function readBody(incoming: IncomingMessage, maxBytes: number, host: string): Promise<Uint8Array> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of incoming as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > maxBytes) throw new RangeError(`${host} answers with more than ${maxBytes} bytes`);
    parts.push(part);
  }
  return Buffer.concat(parts);
}
