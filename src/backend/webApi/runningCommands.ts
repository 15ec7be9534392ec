import { randomUUID } from 'node:crypto';
import type { ParsedApiUrl } from '../../types/webApi';

/** A command at work. */
export interface Command extends ParsedApiUrl {
  /** PEM text of the one certificate by which its service is known. */
  readonly pinned?: string;
  /** Aborted when the command has ended: nothing of it goes on. */
  readonly over: AbortSignal;
}

export const isLocal = ({ paramsJson }: Pick<ParsedApiUrl, 'paramsJson'>): boolean =>
  paramsJson !== undefined;

const keys = new Set<string>();
const questions = new Map<string, Promise<unknown>>();

/** The caller's own id where it can stand in names and belongs to nobody else, such as the numbered tabs of the user. */
const keyFor = (id: string): string =>
  /^[A-Za-z0-9._-]{1,100}$/.test(id) && !/^[\d.]+$/.test(id) && !keys.has(id) ? id : `api-${randomUUID()}`;

/** Runs a command under a key that no other one has meanwhile. */
export async function withKey(
  address: Omit<ParsedApiUrl, 'key'>,
  run: (command: Command) => Promise<void>,
): Promise<void> {
  const key = keyFor(address.id);
  const end = new AbortController();
  keys.add(key);
  try {
    await run({ ...address, key, over: end.signal });
  } finally {
    keys.delete(key);
    end.abort();
  }
}

/** Commands that want to know the same at the same time ask once. */
export function askTogether<T>(about: string, ask: () => Promise<T>): Promise<T> {
  const open = questions.get(about) as Promise<T> | undefined;
  if (open) return open;
  const question = ask().finally(() => questions.delete(about));
  questions.set(about, question);
  return question;
}
