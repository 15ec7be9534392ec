import type { BackendCall } from '../../types/messages';

interface Question {
  readonly answer: (params: unknown) => void;
  readonly cancel: () => void;
}

/** Questions that wait for the user's answer. The key is the `callId` that the answer will have. */
const questions = new Map<string, Question[]>();

/**
 * Waits for the user's answer with the id `channelName`; calls `onPageLost` if the page crashes. Returns a function that stops
 * the waiting.
 */
export function setupBackendListener<T>(
  channelName: string,
  listenerCallback: (answer: T) => void,
  onPageLost: () => void = () => {},
): () => void {
  const question = { answer: listenerCallback as Question['answer'], cancel: onPageLost };
  questions.set(channelName, [...(questions.get(channelName) ?? []), question]);
  return () => {
    const others = (questions.get(channelName) ?? []).filter((other) => other !== question);
    if (others.length > 0) questions.set(channelName, others);
    else questions.delete(channelName);
  };
}

export const isAsked = (channelName: string): boolean => questions.has(channelName);

/** Passes an answer to all listeners for its id, and removes them. */
export function takeAnswer({ callId, params }: BackendCall): void {
  const asked = questions.get(callId) ?? [];
  questions.delete(callId);
  for (const { answer } of asked) answer(params);
}

/** Cancels all questions, because the page that showed them has crashed. */
export function cancelQuestions(): void {
  const asked = [...questions.values()].flat();
  questions.clear();
  for (const { cancel } of asked) cancel();
}
