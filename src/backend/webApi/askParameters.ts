import { isSuccess } from '../../../platform/http/exchange';
import { ApiFailure } from './ApiFailure';
import { defaultOperationDiagnostics, getDataDiagnostics } from './getDataDiagnostics';
import { isLocal, type Command } from './runningCommands';
import { postToService } from './serviceTransport';
import { waitForService } from './waitForService';

/** What a service answers to the first message of a command, or a local caller has written down. */
export interface Parameters {
  readonly id?: unknown;
  readonly result?: Readonly<Record<string, unknown>>;
}

/** `diagnostics` goes along under the name that the command's services read. */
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

/** Why a service refuses, which it may say with any status; empty when it does not. */
export const refusalIn = (answer: unknown): string =>
  asText(asRecord(asRecord(answer).error).message).slice(0, LONGEST_REASON);

/** The user has allowed this service: nobody else may say what is ordered. */
async function askService(command: Command, method: string, diagnostics: object): Promise<unknown> {
  const service = `Сервис ${new URL(command.responseUrl).host}`;
  const message = JSON.stringify({ jsonrpc: '2.0', method, id: command.id, ...diagnostics });
  const { data, success, statusCode } = await waitForService(command, command.responseUrl, () =>
    postToService(command, message, { onlyAtOrigin: true }),
  );
  const reason = refusalIn(data);
  // What a service orders counts, whatever the status.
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

/** The facts about this computer that every command but diagnostics begins with. */
export const defaultDiagnostics = () => getDataDiagnostics(defaultOperationDiagnostics);

/** What comes from outside may be anything; the members of an empty record are all missing. */
export const asRecord = (value: unknown): Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {};

export const asText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
