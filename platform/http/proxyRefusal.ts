import { HttpError } from './HttpError';

/** The header may name several ways, each with words of its own: `Negotiate, Digest realm="office", nonce="1"`. */
const WAYS = /(?:^|,)\s*([a-z]+)(?=\s+[\w-]+=|\s*(?:,|$))/gi;

/**
 * What a proxy answers in place of letting a request pass. `offers` is its `Proxy-Authenticate`: where Basic is not among them, no
 * name and password could be right.
 */
export function proxyRefusal(status: string, offers = ''): HttpError {
  const ways = [...offers.matchAll(WAYS)].map(([, way]) => way!);
  const isHopeless = ways.length > 0 && !ways.some((way) => /^basic$/i.test(way));
  const text = isHopeless
    ? `Прокси-сервер предлагает вход ${ways.join(', ')}, а программа поддерживает только Basic`
    : `Прокси-сервер отвечает: ${status}`;
  return new HttpError('status', text.trim());
}
