import { isSameService, webAddress } from './address';
import type { HttpRequest } from './exchange';
import { HttpError } from './HttpError';

/** What tells a server who asks. */
const LOGIN_HEADERS = ['authorization', 'cookie', 'proxy-authorization'];

export interface Step {
  readonly url: URL;
  readonly request: HttpRequest;
}

export const isRedirect = (statusCode: number): boolean => [301, 302, 303, 307, 308].includes(statusCode);

/**
 * The next request on the way that a redirect names. Neither a body nor a login leaves the service that it was meant
 * for, and a protected way never becomes an open one.
 */
export function redirected({ url, request }: Step, statusCode: number, location: string): Step {
  // Sent as bytes of UTF-8 by some servers and read as single ones.
  const target = webAddress(Buffer.from(location, 'latin1').toString(), url);
  if (url.protocol === 'https:' && target.protocol !== 'https:') {
    throw new HttpError('redirect', `${url.host} перенаправляет с защищённого адреса на открытый`);
  }
  const next = asksForAnother(statusCode, request) ? withoutBody(request) : request;
  if (isSameService(url, target)) return { url: target, request: next };
  if (next.onlyAtOrigin) {
    throw new HttpError(
      'redirect',
      `${url.host} перенаправляет на ${target.host}: ответ оттуда не принимается`,
    );
  }
  if (next.body !== undefined) {
    throw new HttpError(
      'redirect',
      `${url.host} перенаправляет на ${target.host}: данные туда не отправлены`,
    );
  }
  return { url: target, request: { ...withoutLogin(next), pinned: undefined } };
}

/** RFC 9110, 15.4: a 303, and by custom a 301 or 302 after a POST, leads to an answer that is fetched with GET. */
export const asksForAnother = (statusCode: number, { method, repeatPost }: HttpRequest): boolean =>
  statusCode === 303 ? method !== 'HEAD' : statusCode < 303 && method === 'POST' && !repeatPost;

const withoutHeaders = (headers: HttpRequest['headers'], isDropped: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(headers ?? {}).filter(([name]) => !isDropped(name.toLowerCase())));

/** A server would wait for the body as long as a header announces it. */
const withoutBody = (request: HttpRequest): HttpRequest => ({
  ...request,
  method: 'GET',
  body: undefined,
  headers: withoutHeaders(request.headers, (name) => name.startsWith('content-')),
});

export const withoutLogin = (request: HttpRequest): HttpRequest => ({
  ...request,
  login: undefined,
  headers: withoutHeaders(request.headers, (name) => LOGIN_HEADERS.includes(name)),
});
