import type { BackendCall } from '../../types/messages';

interface Question {
  readonly answer: (params: unknown) => void;
  readonly cancel: () => void;
}

/** What this worker has asked the user, by the id that the answer will carry. */
const questions = new Map<string, Question[]>();

/**
 * Waits for the user's one answer under the id `channelName`, or for the loss of the page that was asked. Gives what ends
 * the wait.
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

/** An answer is heard by everybody who waits under its id, and by nobody a second time. */
export function takeAnswer({ callId, params }: BackendCall): void {
  const asked = questions.get(callId) ?? [];
  questions.delete(callId);
  for (const { answer } of asked) answer(params);
}

/** The page that was asked is gone: nobody will answer. */
export function cancelQuestions(): void {
  const asked = [...questions.values()].flat();
  questions.clear();
  for (const { cancel } of asked) cancel();
}
