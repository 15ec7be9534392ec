import { HttpError } from './HttpError';

/** Finds the authentication schemes in a header such as `Negotiate, Digest realm="office", nonce="1"`. */
const WAYS = /(?:^|,)\s*([a-z]+)(?=\s+[\w-]+=|\s*(?:,|$))/gi;

/**
 * Returns the error for a proxy that rejects a request. `offers` is its `Proxy-Authenticate` header: if Basic
 * is not among the schemes, the message says that no user name and password can work.
 */
export function proxyRefusal(status: string, offers = ''): HttpError {
  const ways = [...offers.matchAll(WAYS)].map(([, way]) => way!);
  const isHopeless = ways.length > 0 && !ways.some((way) => /^basic$/i.test(way));
  const text = isHopeless
    ? `Прокси-сервер предлагает вход ${ways.join(', ')}, а программа поддерживает только Basic`
    : `Прокси-сервер отвечает: ${status}`;
  return new HttpError('status', text.trim());
}
