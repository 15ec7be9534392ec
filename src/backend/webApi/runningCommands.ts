import type { ParsedApiUrl } from '../../types/webApi';
import { callMainApi } from '../channel/workerMessages';
import { waitAtMost } from '../concurrency';
import { CLOSED, DENIED } from './ApiFailure';

export interface Command extends ParsedApiUrl {
  /** PEM text of the only certificate that is accepted from the service. */
  readonly pinned?: string;
  /** Aborted when the command has ended or must end. All its work has to stop then. */
  readonly over: AbortSignal;
}

interface Running {
  readonly command: Command;
  readonly end: AbortController;
  readonly hasEnded: Promise<void>;
  /** The current step. If the command is cancelled, the service gets the answer for this step. */
  method?: string;
  /** The result is being sent to the service. */
  isAnswering?: boolean;
  /** The service may have received the complete answer, so it must not get another one. */
  isAnswered?: boolean;
  /**
   * Whether the letter that the user writes for this command was sent. After several attempts, this is the result of the last
   * one.
   */
  letter?: Promise<boolean>;
  /** The user has done their part: the command now continues even if the window is closed. */
  isServed?: boolean;
  /**
   * PEM text of the service's certificate that the user has accepted last. It replaces `pinned` if the service has got a new
   * certificate since the command began.
   */
  accepted?: string;
  /** Shows the notice that the command waits for its service. Only set while it waits. */
  showWait?: () => void;
}

export const isLocal = ({ paramsJson }: Pick<ParsedApiUrl, 'paramsJson'>): boolean =>
  paramsJson !== undefined;

const running = new Map<string, Running>();
const questions = new Map<string, Promise<unknown>>();

/**
 * Returns the running command that was started by the same link. `id` is not compared, because for services it is part of
 * `responseUrl`.
 */
export const findRunningCommand = (address: Omit<ParsedApiUrl, 'key'>): Command | undefined =>
  [...running.values()].find(
    ({ command }) =>
      command.responseUrl === address.responseUrl &&
      command.command === address.command &&
      command.paramsJson === address.paramsJson,
  )?.command;

/** Runs a command and registers it under its `key`, because services may use the same `id` for several commands. */
export async function runRegistered(
  address: ParsedApiUrl,
  run: (command: Command) => Promise<void>,
): Promise<void> {
  const { key } = address;
  const end = new AbortController();
  const command = { ...address, over: end.signal };
  const hasEnded = Promise.resolve()
    .then(() => run(command))
    .finally(() => {
      running.delete(key);
      end.abort();
    });
  running.set(key, { command, end, hasEnded });
  await hasEnded;
}

/** Records the current step, so that the main process can answer the service if this worker crashes. */
export function setMethod({ key, over }: Command, method: string): void {
  over.throwIfAborted();
  running.get(key)!.method = method;
  callMainApi('setPendingOperationMethod', { operationId: key, method });
}

export const methodOf = ({ key }: Command): string | undefined => running.get(key)?.method;

/**
 * Accepts the service's new certificate for all its running commands. Some run for days, and the service may get a new
 * certificate in that time.
 */
export function noteAccepted({ hostname, pinned }: Command): void {
  for (const one of running.values()) if (one.command.hostname === hostname) one.accepted = pinned;
}

export const withAcceptedCertificate = (command: Command): Command => ({
  ...command,
  pinned: running.get(command.key)?.accepted ?? command.pinned,
});

/**
 * Call this before sending the result to the service: from then on, closing the window does not cancel the command. Throws if the
 * command was already cancelled.
 */
export function beginAnswer(command: Command): void {
  command.over.throwIfAborted();
  running.get(command.key)!.isAnswering = true;
}

export const isAnswering = ({ key }: Command): boolean => running.get(key)?.isAnswering ?? false;

export function noteAnswered({ key }: Command): void {
  running.get(key)!.isAnswered = true;
  // Otherwise the main process would answer again if this worker crashes.
  callMainApi('setPendingOperationAnswered', { operationId: key, at: Date.now() });
}

export const isAnswered = ({ key }: Command): boolean => running.get(key)?.isAnswered ?? false;

/** Records that the user is sending a letter, which a command may have asked for. `letter` resolves to whether it was sent. */
export function noteLetter(key: string, letter: Promise<boolean>): void {
  const order = running.get(key);
  if (order) order.letter = letter;
}

export const isLetterSent = async ({ key }: Command): Promise<boolean> =>
  (await running.get(key)?.letter) ?? false;

/** Records that the user is done, so that closing the window does not cancel the signing that follows. */
export function noteServed(key: string): void {
  const order = running.get(key);
  if (order) order.isServed = true;
}

export function setShowWait({ key }: Command, showWait?: () => void): void {
  const order = running.get(key);
  if (order) order.showWait = showWait;
}

export const showWaitOf = ({ key }: Command): (() => void) | undefined => running.get(key)?.showWait;

/** How long to wait for answers that are being sent when the program ends. */
const ANSWER_TIMEOUT_MS = 3000;

/**
 * Cancels the commands of web services, and resolves when the services have been informed. Commands that no longer need the user,
 * or whose answer or letter is being sent, go on. With `isEnding`, they are cancelled too, but answers and letters get a few more
 * seconds.
 */
export async function cancelServiceCommands(isEnding = false): Promise<void> {
  const orders = [...running.values()].filter(({ command }) => !isLocal(command));
  await Promise.all(
    orders.map(async ({ command, end, hasEnded, isAnswering, isServed }) => {
      if (isServed && !isEnding) return;
      const letter = isLetterSent(command);
      const isDone = isAnswering || (await (isEnding ? waitAtMost(ANSWER_TIMEOUT_MS, letter) : letter));
      if (isDone && !isEnding) return;
      if (isDone) await waitAtMost(ANSWER_TIMEOUT_MS, hasEnded);
      end.abort(new Error(CLOSED));
      await hasEnded;
    }),
  );
}

/** Ends all commands of a service whose permission the user has revoked, even if the files are signed already. */
export async function cancelCommandsOf(hostname: string): Promise<void> {
  const orders = [...running.values()].filter(({ command }) => command.hostname === hostname);
  for (const { end } of orders) end.abort(new Error(DENIED));
  await Promise.all(orders.map(({ hasEnded }) => hasEnded));
}

/** Commands that ask the same question at the same time share one call of `ask`. */
export function shareInFlight<T>(about: string, ask: () => Promise<T>): Promise<T> {
  const open = questions.get(about) as Promise<T> | undefined;
  if (open) return open;
  const question = ask().finally(() => questions.delete(about));
  questions.set(about, question);
  return question;
}
