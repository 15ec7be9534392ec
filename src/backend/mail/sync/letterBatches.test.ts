/*
 * Holds back the second letter to check that `batchLetters` gives the first without waiting for
 * it.
 */
import { expect, it } from 'vitest';
import { batchLetters } from './saving/letterBatches';

it('gives letters that have come while the next one takes long', async () => {
  const small = { uid: 1, content: Buffer.from('x') };
  let finish = (): void => {};
  const isFetched = new Promise<void>((resolve) => (finish = resolve));
  async function* overSlowLine() {
    yield small;
    await isFetched;
    yield { ...small, uid: 2 };
  }
  const lots = batchLetters<{ readonly uid: number }>(overSlowLine());
  // `finish` is called only afterwards, so a batch that waited for the second letter would never
  // come.
  expect((await lots.next()).value).toEqual([small]);
  finish();
  expect((await lots.next()).value).toEqual([{ ...small, uid: 2 }]);
  expect((await lots.next()).done).toBe(true);
});
