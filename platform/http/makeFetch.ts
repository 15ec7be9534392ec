import { isSameService } from './address';
import type { Login } from './connection';
import { exchange, type HttpRequest } from './exchange';
import { HttpError } from './HttpError';
import { isRedirect, withoutLogin } from './redirect';

type Account = Omit<HttpRequest, 'method' | 'headers' | 'body' | 'followRedirects' | 'headersOnly'> & {
  readonly login?: Login;
};

/** RFC 9110: answers with these statuses never have a body. */
const isWithoutBody = (statusCode: number): boolean => [204, 205, 304].includes(statusCode);

const pairOf = (line: string): [string, string] => {
  const colon = line.indexOf(':');
  return [line.slice(0, colon), line.slice(colon + 1)];
};

/**
 * Wraps `exchange` as a `fetch` function, for libraries that need one. `login` and `pinned` are used only for the
 * server of `url`, even if a redirect leads elsewhere; the other options apply to all requests.
 */
export const makeFetch =
  ({ url: home, login, pinned, ...limits }: Account): typeof fetch =>
  async (input, init) => {
    const asked = new Request(input, init);
    const request: HttpRequest = {
      ...limits,
      url: asked.url,
      method: asked.method,
      headers: Object.fromEntries(asked.headers),
      body: asked.body ? new Uint8Array(await asked.arrayBuffer()) : undefined,
      followRedirects: asked.redirect === 'follow',
      signal: asked.signal,
    };
    const isHome = isSameService(new URL(home), new URL(asked.url));
    const answer = await exchange(isHome ? { ...request, login, pinned } : withoutLogin(request));
    const { url, statusCode: status, statusText, headers, body } = answer;
    if (asked.redirect === 'error' && isRedirect(status)) {
      throw new HttpError('redirect', `${new URL(url).host} перенаправляет на другой адрес`);
    }
    const response = new Response(isWithoutBody(status) ? null : (body as Uint8Array<ArrayBuffer>), {
      status,
      statusText,
      headers: headers.map(pairOf),
    });
    return Object.defineProperty(response, 'url', { value: url });
  };
