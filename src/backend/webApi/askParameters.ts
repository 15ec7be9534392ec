import { isSuccess } from '../../../platform/http/exchange';
import { ApiFailure } from './ApiFailure';
import { defaultOperationDiagnostics, getDataDiagnostics } from './getDataDiagnostics';
import { isLocal, type Command } from './runningCommands';
import { postToService } from './serviceTransport';
import { waitForService } from './waitForService';

/** The parameters of a command: the service's response to the first message, or the JSON of a local call. */
export interface Parameters {
  readonly id?: unknown;
  readonly result?: Readonly<Record<string, unknown>>;
}

/** Gets the parameters of a command. The request to the service includes the fields of `diagnostics`. */
export async function askParameters(
  command: Command,
  method: string,
  diagnostics: Readonly<Record<string, unknown>>,
): Promise<Parameters> {
  const answer = isLocal(command)
    ? (JSON.parse(command.paramsJson!) as unknown)
    : await askService(command, method, diagnostics);
  return asRecord(answer);
}

const LONGEST_REASON = 300;

/**
 * Returns the error message in a service's response of any HTTP status; empty if there is none. Colons become commas, because
 * `causeInWords` may cut a text at a colon.
 */
export const refusalIn = (answer: unknown): string =>
  asText(asRecord(asRecord(answer).error).message)
    .replace(/:\s+/g, ', ')
    .slice(0, LONGEST_REASON);

/** Does not follow redirects to other servers, because the user has only allowed this one. */
async function askService(command: Command, method: string, diagnostics: object): Promise<unknown> {
  const service = `Сервис ${new URL(command.responseUrl).host}`;
  const message = JSON.stringify({ jsonrpc: '2.0', method, id: command.id, ...diagnostics });
  const { data, success, statusCode } = await waitForService(command, command.responseUrl, () =>
    postToService(command, message, { onlyAtOrigin: true }),
  );
  const reason = refusalIn(data);
  // A response with a `result` is valid, even with an error status.
  if (asRecord(data).result || (success && !reason)) return data;
  const answer = reason || (isSuccess(statusCode) ? 'непонятный текст вместо заказа' : statusCode);
  const explanation = reason ? undefined : statusInWords(statusCode);
  throw new ApiFailure(
    method,
    `${service} отвечает: ${answer}`,
    undefined,
    explanation && `${service} ${explanation}`,
  );
}

function statusInWords(status: number): string | undefined {
  if (status === 404 || status === 410) return 'не знает этого заказа: он выполнен, отменён или устарел';
  if (status === 401 || status === 403) return 'не выдаёт этот заказ: возможно, на сайте нужно войти заново';
  return status >= 500 ? 'сейчас не работает' : undefined;
}

/** Returns the diagnostics that the first message of every command but `diagnostics` contains. */
export const defaultDiagnostics = () => getDataDiagnostics(defaultOperationDiagnostics);

/** Returns a value from outside as a record, or an empty record if it is anything else. */
export const asRecord = (value: unknown): Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {};

export const asText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
