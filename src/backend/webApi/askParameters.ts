import { defaultOperationDiagnostics, getDataDiagnostics } from './getDataDiagnostics';
import { isLocal, type Command } from './runningCommands';
import { postToService } from './serviceTransport';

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
    : await askService(command, JSON.stringify({ jsonrpc: '2.0', method, id: command.id, ...diagnostics }));
  return asRecord(answer);
}

/** The user has allowed this service: nobody else may say what is ordered. */
const askService = async (command: Command, message: string): Promise<unknown> =>
  (await postToService(command, message, { onlyAtOrigin: true })).data;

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
