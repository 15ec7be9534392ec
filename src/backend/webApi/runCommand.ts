import type { ApiCalls } from '../../types/messages';
import { callMainApi } from '../channel/workerMessages';
import { messageOf } from '../failure';
import { report } from '../report';
import { dataBase } from '../singletons';
import { authorizeCaller } from './authorizeCaller';
import { showRunningCommand } from './askUser';
import { ApiFailure, CANCELED, CLOSED, DENIED, NotDelivered, InvalidParameters } from './ApiFailure';
import { commandHandlers } from './commands';
import { parametersMethodOf } from './parametersMethodOf';
import { parseCommandUrl } from './parseCommandUrl';
import { readParameters } from './readParameters';
import {
  withAcceptedCertificate,
  findRunningCommand,
  isAnswered,
  isAnswering,
  isLocal,
  methodOf,
  noteAnswered,
  runRegistered,
  type Command,
} from './runningCommands';
import { postCancel } from './serviceTransport';
import { COMMAND_TASK, reportToUser } from './reportToUser';
import { whyFailed } from './whyFailed';

const WRONG_ADDRESS =
  'Программа не понимает эту ссылку. Откройте её ещё раз там, откуда она взята, а если не поможет, сообщите владельцу сайта';
const INVALID_PARAMETERS = {
  ...COMMAND_TASK,
  title: 'Неверные параметры операции',
  operation: 'Проверка параметров операции',
};

/** Runs the command of the first `quorvex://` link in `argv`. Errors are reported to the service and the user, not thrown. */
export async function runCommand({ argv, key, ...call }: ApiCalls): Promise<void> {
  const url = argv.find((word) => word.toLowerCase().includes('quorvex://'));
  if (!url) return;
  let address;
  try {
    address = await readParameters(parseCommandUrl(url));
  } catch (error) {
    const text = `${WRONG_ADDRESS}: ${messageOf(error)}`;
    reportToUser(text, { functionName: 'parseURL error', title: 'Ошибка обработки входящего Url' });
    return;
  }
  const same = findRunningCommand(address);
  if (same) {
    // The running command will answer the service, so the main process must not answer for this one.
    callMainApi('removePendingOperationById', key);
    showRunningCommand(same);
    return;
  }
  await runRegistered({ ...address, key }, (command) => runOne(command, call));
}

async function runOne(command: Command, call: Omit<ApiCalls, 'argv' | 'key'>): Promise<void> {
  const family = Object.hasOwn(commandHandlers, command.command)
    ? commandHandlers[command.command]
    : undefined;
  let admitted = command;
  // Registers the command with the main process, which answers the service if this worker crashes.
  const registerPending = (to: Command) => {
    to.over.throwIfAborted();
    admitted = to;
    addPendingOperation(to);
  };
  registerPending(command);
  try {
    const work = authorizeCaller(command, call.areAllLocalAPICallsAllowed, registerPending).then(() =>
      family?.run(admitted),
    );
    const isDone = await Promise.race([work, rejectOnAbort(command)]);
    callMainApi('removePendingOperationById', command.key);
    // If something was not done, the window stays open and says why.
    if (isDone !== false && !family?.leavesWindow?.(command)) callMainApi('utilHideWindow', call);
  } catch (error) {
    callMainApi('removePendingOperationById', command.key);
    await answerFailure(admitted, error);
  }
}

/**
 * Rejects as soon as the command is aborted. If its answer is already being sent, the command ends by itself instead, because it
 * must still save the results if the service does not accept them.
 */
const rejectOnAbort = (command: Command): Promise<never> =>
  new Promise((_, reject) =>
    command.over.addEventListener('abort', () => {
      if (!isAnswering(command)) reject(command.over.reason as Error);
    }),
  );

function addPendingOperation(
  { command, id, key, responseUrl, pinned }: Command,
  method = parametersMethodOf(command),
): void {
  callMainApi('addPendingOperation', { parsedURL: { id, key, responseUrl, pinned }, method });
}

async function answerFailure(command: Command, error: unknown): Promise<void> {
  const { over } = command;
  const message = messageOf(over.aborted ? over.reason : error);
  const reached = over.aborted ? methodOf(command) : undefined;
  const { method = reached ?? parametersMethodOf(command.command), url } =
    error instanceof ApiFailure ? error : {};
  const textWith = (reason: string) =>
    `Во время обработки API запроса произошла ошибка:\n${method}\n${reason}`;
  const about = { title: 'Ошибка обработки API запроса' };
  const isWish = isWishOfUser(command, message);
  if (error instanceof NotDelivered) tellUndelivered(command, error);
  else if (isWish) {
    // The journal should show that the user has rejected a service.
    if (message === DENIED && !isLocal(command)) report(textWith(message), { ...COMMAND_TASK, ...about });
  } else {
    // The user may have closed the window, believing that everything was done.
    callMainApi('utilShowWindow');
    if (error instanceof InvalidParameters) report(error.explanation, INVALID_PARAMETERS);
    reportToUser(textWith(whyFailed(command, error, message)), about);
  }
  if (isLocal(command) || isAnswered(command)) return;
  // Register the command again, so that the main process answers if this worker crashes before `postCancel` is done.
  addPendingOperation(command, method);
  await postCancel(withAcceptedCertificate(command), { method, message, url }, () =>
    noteAnswered(command),
  ).catch((failed: unknown) => {
    // Only log this error if the user already sees a notice, which a second one would hide, or if the service has merely not
    // confirmed the cancellation.
    if (!isWish || error instanceof NotDelivered || isAnswered(command)) report(failed, COMMAND_TASK);
    else reportToUser(failed);
  });
  callMainApi('removePendingOperationById', command.key);
}

/**
 * Shows the notice and the window, like any error. If the program is ending, the window stays hidden, and the next start shows
 * where the results are.
 */
function tellUndelivered(command: Command, { message, place }: NotDelivered): void {
  const what = place ? 'Результаты не переданы' : 'Ответ не передан';
  const title = isLocal(command) ? 'Результаты не сохранены' : `${what} веб-сервису`;
  const { aborted, reason } = command.over;
  if (!aborted) callMainApi('utilShowWindow');
  const record = reportToUser(message, { title: [title, place].filter(Boolean).join('.\n') });
  if (!place || !aborted || messageOf(reason) !== CLOSED) return;
  try {
    dataBase.noteUndelivered({ title: record.title ?? title, text: record.text ?? message });
  } catch (error) {
    report(error, COMMAND_TASK);
  }
}

/**
 * True if the user has cancelled the command, closed the window, rejected the caller or revoked its permission. No notice is
 * needed then.
 */
const isWishOfUser = ({ over }: Command, message: string): boolean =>
  over.aborted || message === CANCELED || message === DENIED;
