import { explained, type Order } from './readOrder';

/** Nobody else can listen on the user's own computer. */
const OWN_COMPUTER = /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1\])$/;

const hostOnOpenWay = (address: string): string | undefined => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url?.protocol === 'http:' && !OWN_COMPUTER.test(url.hostname) ? url.host : undefined;
};

/**
 * On an open way anybody reads results and access tokens: an order that wants them sent there is refused, and so is one whose
 * results cannot be sent at all.
 */
export function expectProtectedWays({ uploader, extra, files, archive }: Order): void {
  const scheme = URL.canParse(uploader) ? new URL(uploader).protocol : 'https:';
  if (!/^https?:$/.test(scheme)) {
    throw explained(
      `Веб-сервис просит передать результаты по адресу ${scheme}, а не https`,
      `Results are not sent to an address of this kind: ${scheme}`,
    );
  }
  const withToken = extra.token ? [...files, ...(archive ? [archive] : [])] : [];
  const addresses = [uploader, ...withToken.flatMap(({ url, urlDetached }) => [url, urlDetached])];
  const host = addresses.map(hostOnOpenWay).find(Boolean);
  if (!host) return;
  throw explained(
    `Веб-сервис просит передавать данные на ${host} без защиты, по http`,
    `Results and access tokens are not sent over plain http: ${host}`,
  );
}
