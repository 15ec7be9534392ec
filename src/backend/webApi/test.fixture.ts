/** Simulates a user who answers the questions of commands. */
import { randomUUID } from 'node:crypto';
import type { ApiAnswer, ApiQuestionKind, APIParams } from '../../types/webApi';
import { takeAnswer } from '../channel/questions';
import { runCommand } from './runCommand';
import { onQuestion, questions, sent } from './sent.fixture';

type Answers = { [K in ApiQuestionKind]?: ApiAnswer<K> | ((asked: APIParams) => ApiAnswer<K> | undefined) };

let answers: Answers = {};

onQuestion((asked) => {
  const known = answers[asked.kind];
  const answer = typeof known === 'function' ? known(asked) : known;
  if (answer) setImmediate(() => answerAs(asked, answer));
});

export const answerAs = (asked: APIParams, params: unknown): void =>
  takeAnswer({ functionName: 'targetedToListener', callId: asked.callbackChannel, params, targeted: true });

/** Runs the command of a link. Returns the kinds of questions that the user was asked. */
export async function open(url: string, given: Answers = {}, areAllLocalAPICallsAllowed = false) {
  answers = given;
  sent.length = 0;
  await runCommand({ argv: ['--hidden', url], key: `api-${randomUUID()}`, areAllLocalAPICallsAllowed });
  return questions().map(({ kind }) => kind);
}

export const ALLOWED = { action: true, params: {} } as const;
