/*
 * Checks which cancellations are sent when a worker ends, and which starts count as late repeats
 * of an answered command. Plain objects stand for workers, since entries are matched to them by
 * identity.
 */
import { expect, it } from 'vitest';
import { PendingOperations } from './PendingOperations';

const operation = (key: string, id: string, responseUrl = '', pinned?: string) => ({
  method: 'sign.parameters',
  parsedURL: { key, id, responseUrl, pinned },
});

it('answers once for each order of a worker that has ended, and for no other', async () => {
  const told: string[] = [];
  const over: string[] = [];
  const waiting = new PendingOperations(
    ({ responseUrl, id, pinned }, { method, message }) => {
      told.push([responseUrl, id, pinned, method, message].join(' '));
      // A failed answer must neither stop the others nor make `allAnswered` reject.
      return Promise.reject(new Error('the service is away'));
    },
    (key) => over.push(key),
  );
  const [backend, mailer] = [{}, {}];
  waiting.add(operation('one', '1', 'https://a'), backend);
  // The same key replaces the earlier entry, so the answer carries `PEM` and `one` is reported as
  // over just once.
  waiting.add(operation('one', '1', 'https://a', 'PEM'), backend);
  waiting.add(operation('local', '2'), backend);
  waiting.add(operation('done', '3', 'https://a'), backend);
  waiting.add(operation('two', '1', 'https://b'), mailer);
  // The command's identity uses only the part before the dot, so `one` still matches `one again`,
  // which keeps `sign.parameters`.
  waiting.setMethod('one', 'sign.results');
  waiting.remove('done');
  waiting.add(operation('answered', '4', 'https://a'), backend);
  waiting.setAnswered('answered', Date.now());
  // Links that were clicked twice.
  waiting.add(operation('one again', '1', 'https://a'), backend);
  waiting.add(operation('answered again', '4', 'https://a'), backend);

  // The second round finds no entries of this worker, so it adds no answer and no key.
  for (const _ of ['the end', 'and once more']) waiting.forget(backend);
  await waiting.allAnswered();
  // Only command 1 is owed an answer: `local` has no response URL, `done` was removed, and command
  // 4 was answered already, which covers its second click too. The entry of `mailer` remains, so
  // the list is not empty.
  expect(told).toEqual(['https://a 1 PEM sign.results App closed']);
  expect([over, waiting.isEmpty]).toEqual([
    ['done', 'one', 'local', 'answered', 'one again', 'answered again'],
    false,
  ]);
});

it('knows a link that was pressed before its order was answered, and comes after that', () => {
  const waiting = new PendingOperations(() => Promise.resolve());
  const answeredAt = Date.now() - 1000;
  const before = { at: answeredAt - 1 };
  // Clicked after the service had its answer, although the main process hears of the answer only later.
  const later = { at: answeredAt + 1 };
  const order = operation('again', '1', 'https://a');
  waiting.add(operation('one', '1', 'https://a'), {});
  expect(waiting.isLate(order, before)).toBe(false);
  waiting.setAnswered('one', answeredAt);
  // The time of the answer outlives the entry, so a late click is still recognized after the
  // command is over.
  waiting.remove('one');
  // About 3,599,000 ms before the answer, far beyond the limit of 60,000 ms, so it counts as a new
  // click. A start without a time also counts as new.
  const afterClockWasSetBack = { at: Date.now() - 3_600_000 };
  expect([before, later, afterClockWasSetBack, {}].map((start) => waiting.isLate(order, start))).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // A different id, or a different first part of the method, makes another command, which the
  // noted answer does not affect.
  const others = [operation('other', '2', 'https://a'), { ...order, method: 'diagnostics.parameters' }];
  expect(others.map((other) => waiting.isLate(other, before))).toEqual([false, false]);
});
