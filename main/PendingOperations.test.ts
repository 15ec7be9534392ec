/*
 * Checks who is told about unfinished operations, and how often, by running one list through
 * closing the window, re-adding, the end of a worker and removal.
 */
import { expect, it } from 'vitest';
import { PendingOperations } from './PendingOperations';

const operation = (key: string, id: string, responseUrl = '', pinned?: string) => ({
  method: 'sign',
  parsedURL: { key, id, responseUrl, pinned },
});

it('tells each waiting service once that the window was closed, or that its worker has ended', async () => {
  const told: string[] = [];
  const over: string[] = [];
  const waiting = new PendingOperations(
    ({ responseUrl, id, pinned }, { method, message }) => {
      told.push([responseUrl, id, pinned, method, message].join(' '));
      // Every answer fails here, yet the awaited calls below must still resolve.
      return Promise.reject(new Error('the service is away'));
    },
    (key) => over.push(key),
  );
  // Workers are told apart by identity, so two empty objects suffice.
  const [backend, mailer] = [{}, {}];
  waiting.add(operation('one', '1', 'https://a'), backend);
  waiting.add(operation('local', '2'), backend);
  waiting.add(operation('two', '1', 'https://b'), mailer);
  waiting.setMethod('two', 'verify');

  await waiting.answerClosed();
  expect(told.splice(0)).toEqual(['https://a 1  sign App closed', 'https://b 1  verify App closed']);
  // Re-adding a key keeps its answered mark, so `one` stays silent below, while `three` is told
  // once, with its newer data.
  waiting.add(operation('one', '1', 'https://a', 'PEM'), backend);
  waiting.add(operation('three', '3', 'https://c'), backend);
  waiting.add(operation('three', '3', 'https://c', 'PEM'), backend);
  await waiting.forget(backend);
  expect(told.splice(0)).toEqual(['https://c 3 PEM sign App closed']);
  waiting.remove('two');
  await waiting.answerClosed();
  expect([told, over]).toEqual([[], ['local', 'one', 'three', 'two']]);
});
