import type { HttpRoute, Login } from '../../http/connection';
import { exchange, headerValues } from '../../http/exchange';
import { HttpError } from '../../http/HttpError';
import { proxyRefusal } from '../../http/proxyRefusal';
import type { CertificateData } from '../x509/certificate';
import { toPem } from '../x509/pem';

/** The address of a network service and how to connect to it. */
export interface ServiceConnection extends Pick<HttpRoute, 'proxy' | 'lookup' | 'trustedRoots'> {
  readonly url: string;
  /** HTTP Basic login to the service itself, not to the proxy. */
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

/** Returns the body of a successful response. Otherwise rejects with `HttpError`, or with the reason of an aborted `signal`. */
export type SendRequest = (request: ServiceRequest) => Promise<Uint8Array>;

/** Returns PEM texts, as needed for `trustedRoots`. */
export const inPem = (certificates: readonly Pick<CertificateData, 'der'>[]): string[] =>
  certificates.map(({ der }) => toPem(der, 'CERTIFICATE'));

/**
 * Replaces errors of `read`, which parses an answer, by a message with the service's name. Parsing fails, for example,
 * if a public network answers with its login page.
 */
export function readServiceAnswer<T>(service: string, { url }: ServiceConnection, read: () => T): T {
  try {
    return read();
  } catch (cause) {
    const host = URL.canParse(url) ? ` ${new URL(url).host}` : '';
    throw new Error(`Ответ ${service}${host} не читается`, { cause });
  }
}

const TIMEOUT_MS = 30_000;
const MAX_ANSWER_BYTES = 10 * 1024 * 1024;

export const sendRequest: SendRequest = async (request) => {
  const { contentType, accept, timeoutMs = TIMEOUT_MS, maxBytes = MAX_ANSWER_BYTES } = request;
  const answer = await exchange({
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
  const { url, statusCode, statusText, body } = answer;
  if (statusCode >= 200 && statusCode <= 299) return body;
  const status = `${statusCode} ${statusText}`;
  if (statusCode === 407) throw proxyRefusal(status, headerValues(answer, 'proxy-authenticate').join(', '));
  throw new HttpError('status', `${new URL(url).host} отвечает: ${status}`.trim());
};
