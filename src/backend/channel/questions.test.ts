/*
 * Records in one shared log who hears an answer and who hears of a lost page.
 */
import { expect, it } from 'vitest';
import { cancelQuestions, setupBackendListener, takeAnswer } from './questions';

it('hands the one answer to all who wait under its id, and tells the others when the page is lost', () => {
  const heard: string[] = [];
  const ask = (id: string, who: string) =>
    setupBackendListener<string>(
      id,
      (answer) => heard.push(`${who} ${answer}`),
      () => heard.push(`${who} cancelled`),
    );
  const answer = (callId: string) =>
    takeAnswer({ functionName: 'targetedToListener', callId, params: 'yes', targeted: true });
  ask('a', 'one');
  ask('a', 'two');
  ask('b', 'three');
  answer('a');
  // The first answer has removed both listeners of `a`, so this repeat finds nobody and adds
  // nothing to `heard`.
  answer('a');
  cancelQuestions();
  answer('b');
  expect(heard).toEqual(['one yes', 'two yes', 'three cancelled']);
});
