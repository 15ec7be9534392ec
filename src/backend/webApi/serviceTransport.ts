import type { HttpBody } from '../../../platform/http/body';
import {
  getAllServerCerts,
  getHeaderFields,
  sendPOSTRequest,
  type PostAnswer,
  type RequestOptions,
} from '../httpTransport';

/** Whom an answer is for. */
export interface Service {
  readonly id: string;
  readonly responseUrl: string;
  /** The only certificate that is accepted at the address of the service; other servers get the usual check. */
  readonly pinned?: string;
  /** Ends whatever is being told or asked. */
  readonly over?: AbortSignal;
}

const PATIENCE_S = 600;
const CANCEL_PATIENCE_S = 3;
/** Parameters name files and hold certificates. */
const MAX_ANSWER_BYTES = 64 * 1024 * 1024;

/** The certificate that a server at this address must have, when it is the service's own. */
export const pinFor = (url: string, { responseUrl, pinned }: Service): string | undefined =>
  URL.canParse(url) && new URL(url).origin === new URL(responseUrl).origin ? pinned : undefined;

interface Way extends Pick<RequestOptions, 'onlyAtOrigin' | 'keepsBody' | 'statusOnly'> {
  readonly url?: string;
  readonly timeout?: number;
}

/** Sends a message to the service, or to the address that it has named for this. */
export function postToService(
  service: Service,
  body: HttpBody,
  { url = service.responseUrl, timeout = PATIENCE_S, ...redirects }: Way = {},
): Promise<PostAnswer> {
  const silenceMs = 1000 * PATIENCE_S;
  const limits = { timeout, silenceMs, maxBytes: MAX_ANSWER_BYTES, signal: service.over };
  const options = { ...limits, ...redirects, pinned: pinFor(url, service) };
  return sendPOSTRequest(url, getHeaderFields(body), body, options);
}

/**
 * Tells the service that nothing will come of its order. What it says to that is not heard. When its certificate is not
 * known yet, any one will do: the answer holds only what came from the service itself.
 */
export async function postCancel(
  service: Service,
  { method, message, url }: { readonly method: string; readonly message: string; readonly url?: string },
  /** Called when the answer goes: from then on the service may have it, whatever becomes of the connection. */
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
    timeout: CANCEL_PATIENCE_S,
    statusOnly: true,
  });
}

async function certificateOf(url: string): Promise<string | undefined> {
  try {
    const { chain } = await getAllServerCerts(url, { connectMs: 1000 * CANCEL_PATIENCE_S });
    return chain[0];
  } catch {
    return undefined;
  }
}
