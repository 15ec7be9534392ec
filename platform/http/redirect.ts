import { isSameService, webAddress } from './address';
import type { HttpRequest } from './exchange';
import { HttpError } from './HttpError';

const LOGIN_HEADERS = ['authorization', 'cookie', 'proxy-authorization'];

export interface Step {
  readonly url: URL;
  readonly request: HttpRequest;
}

export const isRedirect = (statusCode: number): boolean => [301, 302, 303, 307, 308].includes(statusCode);

/**
 * Returns the request that follows a redirect. Throws if it would send the body to another server, or
 * lead from https to http. A login is never sent to another server.
 */
export function redirected({ url, request }: Step, statusCode: number, location: string): Step {
  // Some servers send the URL in UTF-8, but Node.js decodes headers as Latin-1.
  const target = webAddress(Buffer.from(location, 'latin1').toString(), url);
  if (url.protocol === 'https:' && target.protocol !== 'https:') {
    throw new HttpError('redirect', `${url.host} перенаправляет с защищённого адреса на открытый`);
  }
  const next = followsWithGet(statusCode, request) ? withoutBody(request) : request;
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

/**
 * Whether a redirect is followed with a GET without the body. RFC 9110, 15.4: after a 303, and by
 * custom after a 301 or 302 to a POST.
 */
export const followsWithGet = (statusCode: number, { method, repeatPost }: HttpRequest): boolean =>
  statusCode === 303 ? method !== 'HEAD' : statusCode < 303 && method === 'POST' && !repeatPost;

const withoutHeaders = (headers: HttpRequest['headers'], isDropped: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(headers ?? {}).filter(([name]) => !isDropped(name.toLowerCase())));

/** Also removes the content headers, or else the server would wait for the announced body. */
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
