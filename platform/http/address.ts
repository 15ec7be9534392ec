import { HttpError } from './HttpError';

/** The address of a request; nothing but http and https is ever opened. */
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

/** Where to connect to for this address; the host has no brackets, also when it is an IPv6 address. */
export const endpointOf = (url: URL): { host: string; port: number } => ({
  host: url.hostname.replace(/^\[|\]$/g, ''),
  port: Number(url.port || (url.protocol === 'https:' ? 443 : 80)),
});

/** Whether what was meant for one address may be told to the other: one origin, or its move from http to https. */
export const isSameService = (from: URL, to: URL): boolean =>
  from.origin === to.origin ||
  (from.hostname === to.hostname &&
    from.protocol === 'http:' &&
    to.protocol === 'https:' &&
    !from.port &&
    !to.port);
