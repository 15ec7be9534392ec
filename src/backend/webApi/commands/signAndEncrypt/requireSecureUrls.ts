import { invalidParameters, type Order } from './readOrder';

/** Plain http to the user's own computer is safe. */
const OWN_COMPUTER = /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1\])$/;

const insecureHost = (address: string): string | undefined => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url?.protocol === 'http:' && !OWN_COMPUTER.test(url.hostname) ? url.host : undefined;
};

/**
 * Throws if results or access tokens would be sent over plain http, where others can read them, or if the URL for the results has
 * an unsupported scheme.
 */
export function requireSecureUrls({ uploader, extra, files, archive }: Order): void {
  const scheme = URL.canParse(uploader) ? new URL(uploader).protocol : 'https:';
  if (!/^https?:$/.test(scheme)) {
    throw invalidParameters(
      `Веб-сервис просит передать результаты по адресу ${scheme}, а не https`,
      `Results are not sent to an address of this kind: ${scheme}`,
    );
  }
  const withToken = extra.token ? [...files, ...(archive ? [archive] : [])] : [];
  const addresses = [uploader, ...withToken.flatMap(({ url, urlDetached }) => [url, urlDetached])];
  const host = addresses.map(insecureHost).find(Boolean);
  if (!host) return;
  throw invalidParameters(
    `Веб-сервис просит передавать данные на ${host} без защиты, по http`,
    `Results and access tokens are not sent over plain http: ${host}`,
  );
}
