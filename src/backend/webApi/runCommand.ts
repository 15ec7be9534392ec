import type { ApiCalls } from '../../types/messages';
import { callMainApi } from '../channel/workerMessages';
import { messageOf } from '../failure';
import { admitCaller } from './admitCaller';
import { ApiFailure, CANCELED, CLOSED } from './ApiFailure';
import { families, type Family } from './families';
import { parseCommandUrl } from './parseCommandUrl';
import { readParameters } from './readParameters';
import { isLocal, methodOf, withKey, type Command } from './runningCommands';
import { postCancel } from './serviceTransport';
import { tellUser } from './tellUser';

/** Runs the first command URL among the words to its end; its failures go to the service and the window. */
export async function runCommand({ argv, ...call }: ApiCalls): Promise<void> {
  const url = argv.find((word) => word.toLowerCase().includes('quorvex://'));
  if (!url) return;
  let address;
  try {
    address = await readParameters(parseCommandUrl(url));
  } catch (error) {
    tellUser(error, { functionName: 'parseURL error', title: 'Ошибка обработки входящего Url' });
    return;
  }
  await withKey(address, (command) => runOne(command, call));
}

async function runOne(command: Command, call: Omit<ApiCalls, 'argv'>): Promise<void> {
  const family = Object.hasOwn(families, command.command) ? families[command.command] : undefined;
  let admitted = command;
  // The main process answers the service when this one dies.
  const owe = (to: Command) => {
    to.over.throwIfAborted();
    admitted = to;
    addPendingOperation(to, family?.parametersMethod ?? '');
  };
  owe(command);
  try {
    const work = admitCaller(command, call.areAllLocalAPICallsAllowed, owe).then(() => family?.run(admitted));
    // Whatever it waits for, it ends at once when it is called off.
    await Promise.race([work, calledOff(command)]);
    callMainApi('removePendingOperationById', command.key);
    if (!family?.leavesWindow?.(command)) callMainApi('utilHideWindow', call);
  } catch (error) {
    callMainApi('removePendingOperationById', command.key);
    await answerFailure(admitted, family, command.over.aborted ? command.over.reason : error);
  }
}

const calledOff = ({ over }: Command): Promise<never> =>
  new Promise((_, reject) => over.addEventListener('abort', () => reject(over.reason as Error)));

function addPendingOperation({ id, key, responseUrl, pinned }: Command, method: string): void {
  callMainApi('addPendingOperation', { parsedURL: { id, key, responseUrl, pinned }, method });
}

async function answerFailure(command: Command, family: Family | undefined, error: unknown): Promise<void> {
  // Who called locally sees the window; there is nobody else to tell.
  if (isLocal(command)) return;
  const message = messageOf(error);
  const reached = message === CLOSED ? methodOf(command) : undefined;
  const { method = reached ?? family?.parametersMethod ?? `${command.command}.parameters`, url } =
    error instanceof ApiFailure ? error : {};
  if (message !== CANCELED && message !== CLOSED) {
    const text = `Во время обработки API запроса произошла ошибка:\n${method}\n${message}`;
    tellUser(text, { title: 'Ошибка обработки API запроса' });
  }
  await postCancel(command, { method, message, url }).catch((failed: unknown) => tellUser(failed));
}
