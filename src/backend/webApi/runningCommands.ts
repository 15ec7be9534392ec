import type { ParsedApiUrl } from '../../types/webApi';
import { callMainApi } from '../channel/workerMessages';
import { waitAtMost } from '../concurrency';
import { CLOSED, DENIED } from './ApiFailure';

/** A command at work. */
export interface Command extends ParsedApiUrl {
  /** PEM text of the one certificate by which its service is known. */
  readonly pinned?: string;
  /** Aborted when the command has ended, or has to: nothing of it goes on. */
  readonly over: AbortSignal;
}

interface Running {
  readonly command: Command;
  readonly end: AbortController;
  readonly hasEnded: Promise<void>;
  /** The step that is answered when the command fails by no fault of its own. */
  method?: string;
  /** Its service is being told how it has ended. */
  isAnswering?: boolean;
  /** It may have heard that to the end: whatever follows, it is told nothing else. */
  isAnswered?: boolean;
  /** Whether the letter that it has asked for goes out: the last try. */
  letter?: Promise<boolean>;
  /** The user has done his part: what comes of that is answered, be the window shown or not. */
  isServed?: boolean;
  /** The certificate of its service that the user has accepted last. */
  accepted?: string;
  /** Shows at once that the command waits for its service; only set while it does. */
  showWait?: () => void;
}

export const isLocal = ({ paramsJson }: Pick<ParsedApiUrl, 'paramsJson'>): boolean =>
  paramsJson !== undefined;

const running = new Map<string, Running>();
const questions = new Map<string, Promise<unknown>>();

/** The running command that was started by the same link. `responseUrl` holds the id of a service's order. */
export const findSameOrder = (address: Omit<ParsedApiUrl, 'key'>): Command | undefined =>
  [...running.values()].find(
    ({ command }) =>
      command.responseUrl === address.responseUrl &&
      command.command === address.command &&
      command.paramsJson === address.paramsJson,
  )?.command;

/** Runs a command under its own key: services give the same id to another order. */
export async function withKey(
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

/** Names the step that the command has reached, for whoever has to answer in its place. */
export function setMethod({ key, over }: Command, method: string): void {
  over.throwIfAborted();
  running.get(key)!.method = method;
  callMainApi('setPendingOperationMethod', { operationId: key, method });
}

export const methodOf = ({ key }: Command): string | undefined => running.get(key)?.method;

/** An order may be open for days: meanwhile its service gets a new certificate, which the user accepts with another order. */
export function noteAccepted({ hostname, pinned }: Command): void {
  for (const one of running.values()) if (one.command.hostname === hostname) one.accepted = pinned;
}

export const asAcceptedNow = (command: Command): Command => ({
  ...command,
  pinned: running.get(command.key)?.accepted ?? command.pinned,
});

/** To be called before a service is told how its order has ended. Throws when the order was called off. */
export function beginAnswer(command: Command): void {
  command.over.throwIfAborted();
  running.get(command.key)!.isAnswering = true;
}

export const isAnswering = ({ key }: Command): boolean => running.get(key)?.isAnswering ?? false;

export function noteAnswered({ key }: Command): void {
  running.get(key)!.isAnswered = true;
  // The main process must not answer once more when this one dies.
  callMainApi('setPendingOperationAnswered', { operationId: key, at: Date.now() });
}

export const isAnswered = ({ key }: Command): boolean => running.get(key)?.isAnswered ?? false;

/** The user sends a letter that a command may have asked for. */
export function noteLetter(key: string, letter: Promise<boolean>): void {
  const order = running.get(key);
  if (order) order.letter = letter;
}

export const isLetterSent = async ({ key }: Command): Promise<boolean> =>
  (await running.get(key)?.letter) ?? false;

/** What is left to do takes a while: signing, or looking at certificates. Nobody has to keep the window open for it. */
export function noteServed(key: string): void {
  const order = running.get(key);
  if (order) order.isServed = true;
}

export function setShowWait({ key }: Command, showWait?: () => void): void {
  const order = running.get(key);
  if (order) order.showWait = showWait;
}

export const showWaitOf = ({ key }: Command): (() => void) | undefined => running.get(key)?.showWait;

/** For the answers that are under way when the program ends. */
const ANSWER_PATIENCE_MS = 3000;

/**
 * Calls off what web services have ordered, and resolves when they know. What the user has served is left alone, and so are answers
 * and letters that are under way, unless the program is ending and cannot wait for them any longer.
 */
export async function cancelServiceCommands(isEnding = false): Promise<void> {
  const orders = [...running.values()].filter(({ command }) => !isLocal(command));
  await Promise.all(
    orders.map(async ({ command, end, hasEnded, isAnswering, isServed }) => {
      if (isServed && !isEnding) return;
      const letter = isLetterSent(command);
      const isDone = isAnswering || (await (isEnding ? waitAtMost(ANSWER_PATIENCE_MS, letter) : letter));
      if (isDone && !isEnding) return;
      if (isDone) await waitAtMost(ANSWER_PATIENCE_MS, hasEnded);
      end.abort(new Error(CLOSED));
      await hasEnded;
    }),
  );
}

/** Ends whatever a service has ordered whose permission the user has taken back, be it signed already. */
export async function endOrdersOf(hostname: string): Promise<void> {
  const orders = [...running.values()].filter(({ command }) => command.hostname === hostname);
  for (const { end } of orders) end.abort(new Error(DENIED));
  await Promise.all(orders.map(({ hasEnded }) => hasEnded));
}

/** Commands that want to know the same at the same time ask once. */
export function shareInFlight<T>(about: string, ask: () => Promise<T>): Promise<T> {
  const open = questions.get(about) as Promise<T> | undefined;
  if (open) return open;
  const question = ask().finally(() => questions.delete(about));
  questions.set(about, question);
  return question;
}
