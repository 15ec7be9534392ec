import type { ApiCalls } from '../../types/messages';
import { callMainApi } from '../channel/workerMessages';
import { messageOf } from '../failure';
import { report } from '../report';
import { dataBase } from '../singletons';
import { authorizeCaller } from './authorizeCaller';
import { showSameOrder } from './askUser';
import { ApiFailure, CANCELED, CLOSED, DENIED, NotDelivered, WrongOrder } from './ApiFailure';
import { commandHandlers } from './commands';
import { parametersMethodOf } from './parametersMethodOf';
import { parseCommandUrl } from './parseCommandUrl';
import { readParameters } from './readParameters';
import {
  asAcceptedNow,
  findSameOrder,
  isAnswered,
  isAnswering,
  isLocal,
  methodOf,
  noteAnswered,
  withKey,
  type Command,
} from './runningCommands';
import { postCancel } from './serviceTransport';
import { ORDERS, tellUser } from './tellUser';
import { whyFailed } from './whyFailed';

const WRONG_ADDRESS =
  'Программа не понимает эту ссылку. Откройте её ещё раз там, откуда она взята, а если не поможет, сообщите владельцу сайта';
const WRONG_ORDER = {
  ...ORDERS,
  title: 'Неверные параметры операции',
  operation: 'Проверка параметров операции',
};

/** Runs the first command URL among the words to its end; its failures go to the service and the window. */
export async function runCommand({ argv, key, ...call }: ApiCalls): Promise<void> {
  const url = argv.find((word) => word.toLowerCase().includes('quorvex://'));
  if (!url) return;
  let address;
  try {
    address = await readParameters(parseCommandUrl(url));
  } catch (error) {
    const text = `${WRONG_ADDRESS}: ${messageOf(error)}`;
    tellUser(text, { functionName: 'parseURL error', title: 'Ошибка обработки входящего Url' });
    return;
  }
  const same = findSameOrder(address);
  if (same) {
    // The service gets its answer from the command that runs.
    callMainApi('removePendingOperationById', key);
    showSameOrder(same);
    return;
  }
  await withKey({ ...address, key }, (command) => runOne(command, call));
}

async function runOne(command: Command, call: Omit<ApiCalls, 'argv' | 'key'>): Promise<void> {
  const family = Object.hasOwn(commandHandlers, command.command)
    ? commandHandlers[command.command]
    : undefined;
  let admitted = command;
  // The main process answers the service when this one dies.
  const owe = (to: Command) => {
    to.over.throwIfAborted();
    admitted = to;
    addPendingOperation(to);
  };
  owe(command);
  try {
    const work = authorizeCaller(command, call.areAllLocalAPICallsAllowed, owe).then(() =>
      family?.run(admitted),
    );
    const isDone = await Promise.race([work, calledOff(command)]);
    callMainApi('removePendingOperationById', command.key);
    // What has not been done is told in the window.
    if (isDone !== false && !family?.leavesWindow?.(command)) callMainApi('utilHideWindow', call);
  } catch (error) {
    callMainApi('removePendingOperationById', command.key);
    await answerFailure(admitted, error);
  }
}

/** Whatever a command waits for, it ends at once; but what was made is put in safety when it cannot be delivered. */
const calledOff = (command: Command): Promise<never> =>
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
    // The journal alone tells later which services he has turned away.
    if (message === DENIED && !isLocal(command)) report(textWith(message), { ...ORDERS, ...about });
  } else {
    // He may have closed the window meanwhile, sure that all was done.
    callMainApi('utilShowWindow');
    if (error instanceof WrongOrder) report(error.explanation, WRONG_ORDER);
    tellUser(textWith(whyFailed(command, error, message)), about);
  }
  if (isLocal(command) || isAnswered(command)) return;
  // The window is done with it, but the main process still answers when this one dies meanwhile.
  addPendingOperation(command, method);
  await postCancel(asAcceptedNow(command), { method, message, url }, () => noteAnswered(command)).catch(
    (failed: unknown) => {
      // What has failed is told already: the same reason once more would hide it. And a service that has only not confirmed
      // that nothing comes of its order is of no concern to the user.
      if (!isWish || error instanceof NotDelivered || isAnswered(command)) report(failed, ORDERS);
      else tellUser(failed);
    },
  );
  callMainApi('removePendingOperationById', command.key);
}

/** The window is brought up as for any failure, but a program that ends stays out of sight: its next start tells of results. */
function tellUndelivered(command: Command, { message, place }: NotDelivered): void {
  const what = place ? 'Результаты не переданы' : 'Ответ не передан';
  const title = isLocal(command) ? 'Результаты не сохранены' : `${what} веб-сервису`;
  const { aborted, reason } = command.over;
  if (!aborted) callMainApi('utilShowWindow');
  const record = tellUser(message, { title: [title, place].filter(Boolean).join('.\n') });
  if (!place || !aborted || messageOf(reason) !== CLOSED) return;
  try {
    dataBase.noteUndelivered({ title: record.title ?? title, text: record.text ?? message });
  } catch (error) {
    report(error, ORDERS);
  }
}

/** Nobody has to tell the user what he has done himself: closed the window, refused a caller, taken back a permission. */
const isWishOfUser = ({ over }: Command, message: string): boolean =>
  over.aborted || message === CANCELED || message === DENIED;
