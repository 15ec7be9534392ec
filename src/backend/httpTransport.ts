import { exchange, type HttpAnswer, type HttpExchange } from '../../platform/net/httpExchange';
import { failure, messageOf } from './failure';
import { certStore, dataBase, isCspAvailable } from './singletons';

const DEFAULT_TIMEOUT_S = 600;

const ROOTS = { type: ['CERTIFICATE'], category: ['ROOT'] };

/** The certificates that the user has put among the roots. */
const trustedRoots = (): string[] =>
  isCspAvailable ? certStore.find(ROOTS).map((item) => certStore.certInfoToPem(item)) : [];

/** Every request follows the option of this moment: TLS with the national suites alone, or ordinary TLS. */
async function send(request: HttpExchange): Promise<HttpAnswer> {
  const strictZode = await dataBase.getGlobalOption('strictZodeForApi');
  return exchange({ ...request, strictZode, trustedRoots: trustedRoots() });
}

/** Header lines of a JSON request; an empty one stands for a missing body. */
export const getHeaderFields = (postFields?: string): string[] => [
  'Content-Type: application/json',
  'Accept: application/json',
  postFields ? `Content-Length: ${Buffer.byteLength(postFields)}` : '',
];

const toHeaders = (lines: readonly string[]): Record<string, string> =>
  Object.fromEntries(
    lines
      .filter((line) => line.includes(':'))
      .map((line) => [line.slice(0, line.indexOf(':')), line.slice(line.indexOf(':') + 1).trim()]),
  );

export interface PostAnswer {
  readonly data: unknown;
  /** The status is 200. */
  readonly success: boolean;
  readonly statusCode: number;
  readonly headers?: readonly string[];
}

/** Any status resolves; only a connection that fails rejects. */
export async function sendPOSTRequest(
  url: string,
  headerFields: readonly string[],
  postFields: string,
  settings: { readonly timeout?: number } = {},
): Promise<PostAnswer> {
  const title = 'Ошибка в POST запросе ';
  if (!url) throw failure({ title, text: 'sendPOSTRequest: Empty URL' });
  let answer: HttpAnswer;
  try {
    answer = await send({
      url,
      method: 'POST',
      headers: toHeaders(headerFields),
      body: postFields,
      followRedirects: true,
      timeoutMs: (settings.timeout ?? DEFAULT_TIMEOUT_S) * 1000,
    });
  } catch (error) {
    throw failure({ title, text: `sendPOSTRequest: ${messageOf(error)}` });
  }
  const { statusCode, headers } = answer;
  const text = Buffer.from(answer.body).toString('utf8');
  try {
    return { data: text && JSON.parse(text), success: statusCode === 200, statusCode, headers };
  } catch {
    return { data: {}, success: false, statusCode };
  }
}

export async function sendGETRequest(
  url: string,
  headerFields: readonly string[],
): Promise<{ data: Uint8Array; success: boolean; statusCode: number }> {
  try {
    const { body, statusCode } = await send({ url, headers: toHeaders(headerFields), followRedirects: true });
    return { data: body, success: statusCode === 200, statusCode };
  } catch (error) {
    throw failure({ title: 'Ошибка в GET запросе ', text: `sendGETRequest: ${messageOf(error)}` });
  }
}

/** The server's certificates, each as "Cert:" and its PEM text. */
export async function getAllServerCerts(url: string): Promise<string[]> {
  if (!url) {
    const title = `Ошибка для запроса сертификата сервера ${url}`;
    throw failure({ title, text: 'getTrustedServiceCertificates: Error with CURL:empty URL' });
  }
  const title = `Ошибка обработки сертификата для сервера ${url}`;
  let answer: HttpAnswer;
  try {
    answer = await send({ url, withCertificates: true });
  } catch (error) {
    throw failure({ title, text: `getTrustedServiceCertificates: CURL error:${messageOf(error)}` });
  }
  const { statusCode, certificates } = answer;
  if (statusCode < 200 || statusCode > 399) {
    throw failure({ title, text: `getAllServerCerts: Invalid status code: ${statusCode}` });
  }
  if (certificates.length === 0) {
    throw failure({ title, text: 'getAllServerCerts: Error while receiving certificate info' });
  }
  return certificates.map((pem) => `Cert:${pem}`);
}
