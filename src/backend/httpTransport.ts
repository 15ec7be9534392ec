import { endpointOf, webAddress } from '../../platform/http/address';
import { bodyLength, type HttpBody } from '../../platform/http/body';
import { examineServer } from '../../platform/http/connection';
import { exchange, type HttpAnswer, type HttpRequest } from '../../platform/http/exchange';
import { connectionFailure } from '../../platform/http/HttpError';
import { examineZodeServer, openZodeTunnel } from '../../platform/net/zodeTunnel';
import { failure, messageOf } from './failure';
import { areStoresOpen, dataBase } from './singletons';
import { trustedRoots } from './trustedRoots';

const DEFAULT_TIMEOUT_S = 600;

/** Whether only TLS with the national cipher suites is allowed. Read for each request, because the user may change the option. */
const isStrict = async (): Promise<boolean> =>
  areStoresOpen && (await dataBase.getGlobalOption('strictZodeForApi'));

export type RequestOptions = Pick<
  HttpRequest,
  | 'timeoutMs'
  | 'connectMs'
  | 'silenceMs'
  | 'maxBytes'
  | 'pinned'
  | 'onlyAtOrigin'
  | 'keepsBody'
  | 'statusOnly'
  | 'proxy'
  | 'signal'
  | 'saveTo'
>;

const send = async (request: HttpRequest): Promise<HttpAnswer> =>
  exchange({
    ...request,
    followRedirects: true,
    trustedRoots: trustedRoots(),
    openTls: (await isStrict()) ? openZodeTunnel : undefined,
  });

/** Header lines of a JSON request. The last one is empty if there is no body. */
export const getHeaderFields = (postFields?: HttpBody): string[] => [
  'Content-Type: application/json',
  'Accept: application/json',
  postFields ? `Content-Length: ${bodyLength(postFields)}` : '',
];

const toHeaders = (lines: readonly string[]): Record<string, string> =>
  Object.fromEntries(
    lines
      .filter((line) => line.includes(':'))
      .map((line) => [line.slice(0, line.indexOf(':')), line.slice(line.indexOf(':') + 1).trim()]),
  );

export interface PostAnswer {
  readonly data: unknown;
  /** The status is 200, and the body is empty or valid JSON. */
  readonly success: boolean;
  readonly statusCode: number;
  readonly headers?: readonly string[];
}

/** Resolves with any HTTP status. Rejects only if the request itself fails. */
export async function sendPOSTRequest(
  url: string,
  headerFields: readonly string[],
  postFields: HttpBody,
  { timeout = DEFAULT_TIMEOUT_S, ...options }: RequestOptions & { readonly timeout?: number } = {},
): Promise<PostAnswer> {
  const title = 'Ошибка в POST запросе ';
  if (!url) throw failure({ title, text: 'sendPOSTRequest: Empty URL' });
  let answer: HttpAnswer;
  try {
    const headers = toHeaders(headerFields);
    answer = await send({
      timeoutMs: timeout * 1000,
      ...options,
      url,
      method: 'POST',
      headers,
      body: postFields,
    });
  } catch (error) {
    throw failure({ title, text: `sendPOSTRequest: ${messageOf(error)}` });
  }
  const { statusCode, headers } = answer;
  try {
    // Some servers begin the text with a byte order mark. `TextDecoder` removes it.
    const text = new TextDecoder().decode(answer.body);
    return { data: text && JSON.parse(text), success: statusCode === 200, statusCode, headers };
  } catch {
    return { data: {}, success: false, statusCode };
  }
}

export async function sendGETRequest(
  url: string,
  headerFields: readonly string[],
  options: RequestOptions = {},
): Promise<{ data: Uint8Array; success: boolean; statusCode: number }> {
  try {
    const { body, statusCode } = await send({ ...options, url, headers: toHeaders(headerFields) });
    return { data: body, success: statusCode === 200, statusCode };
  } catch (error) {
    throw failure({ title: 'Ошибка в GET запросе ', text: `sendGETRequest: ${messageOf(error)}` });
  }
}

/** The certificates of a server. If they are not trusted, `reason` says why, in one sentence for the user. */
export interface ServerCheck {
  /** In PEM format, the server's own certificate first. */
  readonly chain: readonly string[];
  readonly reason?: string;
}

/** Returns the certificates of a server, even if they are not trusted. Connects to the server, but sends no request. */
export async function getAllServerCerts(
  url: string,
  limits: Pick<RequestOptions, 'connectMs'> = {},
): Promise<ServerCheck> {
  if (!url) {
    const title = `Ошибка для запроса сертификата сервера ${url}`;
    throw failure({ title, text: 'getTrustedServiceCertificates: Error with CURL:empty URL' });
  }
  const title = `Ошибка обработки сертификата для сервера ${url}`;
  try {
    const address = webAddress(url);
    // "http:" addresses go to `examineServer`, which rejects them. `examineZodeServer` would accept them, although requests to
    // them are not encrypted.
    const isZode = address.protocol === 'https:' && (await isStrict());
    const examined = isZode
      ? examineZodeServer({ ...endpointOf(address), trustedRoots: trustedRoots() })
      : examineServer(url, { ...limits, trustedRoots: trustedRoots() });
    const { chain, refusal } = await examined.catch((error: unknown) => {
      throw connectionFailure(error, address.host);
    });
    const reason = refusal && connectionFailure(refusal, address.host).message;
    if (chain.length > 0) return { chain, ...(reason && { reason }) };
  } catch (error) {
    throw failure({ title, text: `getTrustedServiceCertificates: CURL error:${messageOf(error)}` });
  }
  throw failure({ title, text: 'getAllServerCerts: Error while receiving certificate info' });
}
