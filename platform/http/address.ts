import { HttpError } from './HttpError';

/** Parses the URL of a request. Throws unless it is an http or https URL. */
export function webAddress(text: string, base?: URL): URL {
  let url: URL;
  try {
    url = new URL(text.trim(), base);
  } catch {
    const hasBeginning = base !== undefined || /^\s*https?:/i.test(text);
    const advice = hasBeginning ? '' : ': он должен начинаться с http:// или https://';
    throw new HttpError('address', `Неверный адрес службы${advice}`);
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new HttpError('address', `Адрес должен начинаться с http или https, а не с ${url.protocol}`);
  }
  return url;
}

/** Host and port to connect to. The host of an IPv6 address has no brackets. */
export const endpointOf = (url: URL): { host: string; port: number } => ({
  host: url.hostname.replace(/^\[|\]$/g, ''),
  port: Number(url.port || (url.protocol === 'https:' ? 443 : 80)),
});

/** Whether a login or body meant for `from` may be sent to `to`: the origin is the same, or only changes from http to https. */
export const isSameService = (from: URL, to: URL): boolean =>
  from.origin === to.origin ||
  (from.hostname === to.hostname &&
    from.protocol === 'http:' &&
    to.protocol === 'https:' &&
    !from.port &&
    !to.port);
