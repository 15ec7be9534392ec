import type { HttpBody } from '../../../platform/http/body';
import {
  getAllServerCerts,
  getHeaderFields,
  sendPOSTRequest,
  type PostAnswer,
  type RequestOptions,
} from '../httpTransport';

/** The web service that a message is sent to. */
export interface Service {
  readonly id: string;
  readonly responseUrl: string;
  /** PEM text of the only certificate that is accepted from the service. Other servers get the usual check. */
  readonly pinned?: string;
  /** Aborts the requests to the service. */
  readonly over?: AbortSignal;
}

const TIMEOUT_S = 600;
const CANCEL_TIMEOUT_S = 3;
/** Large, because parameters may contain certificates. */
const MAX_ANSWER_BYTES = 64 * 1024 * 1024;

/** Returns the pinned certificate if the URL belongs to the service, and undefined for other servers. */
export const pinFor = (url: string, { responseUrl, pinned }: Service): string | undefined =>
  URL.canParse(url) && new URL(url).origin === new URL(responseUrl).origin ? pinned : undefined;

interface Way extends Pick<RequestOptions, 'onlyAtOrigin' | 'keepsBody' | 'statusOnly'> {
  readonly url?: string;
  readonly timeout?: number;
}

/** Sends a message to the service, or to another URL that it has named. */
export function postToService(
  service: Service,
  body: HttpBody,
  { url = service.responseUrl, timeout = TIMEOUT_S, ...redirects }: Way = {},
): Promise<PostAnswer> {
  const silenceMs = 1000 * TIMEOUT_S;
  const limits = { timeout, silenceMs, maxBytes: MAX_ANSWER_BYTES, signal: service.over };
  const options = { ...limits, ...redirects, pinned: pinFor(url, service) };
  return sendPOSTRequest(url, getHeaderFields(body), body, options);
}

/**
 * Informs a service that its command was cancelled or has failed, and ignores the response. If its certificate is not known yet
 * (`pinned`), any certificate is accepted, because the message contains no data of the user.
 */
export async function postCancel(
  service: Service,
  { method, message, url }: { readonly method: string; readonly message: string; readonly url?: string },
  /** Called right before the message is sent. From then on the service may have it, even if the connection breaks. */
  onSent: () => void = () => {},
): Promise<void> {
  const params = { status: 'Canceled', Error: true, ErrorDescription: message };
  const text = JSON.stringify({ jsonrpc: '2.0', method, id: service.id, params });
  const answer = {
    length: Buffer.byteLength(text),
    *pieces() {
      onSent();
      yield text;
    },
  };
  const pinned = service.pinned ?? (await certificateOf(service.responseUrl));
  await postToService({ ...service, pinned, over: undefined }, answer, {
    url,
    timeout: CANCEL_TIMEOUT_S,
    statusOnly: true,
  });
}

async function certificateOf(url: string): Promise<string | undefined> {
  try {
    const { chain } = await getAllServerCerts(url, { connectMs: 1000 * CANCEL_TIMEOUT_S });
    return chain[0];
  } catch {
    return undefined;
  }
}
