import { setImmediate as nextTurn } from 'node:timers/promises';

/** How many letters to process before the event loop gets a turn. */
const AT_ONCE = 100;

export async function* chunked<Item>(items: readonly Item[]): AsyncGenerator<readonly Item[]> {
  for (let start = 0; start < items.length; start += AT_ONCE, await nextTurn())
    yield items.slice(start, start + AT_ONCE);
}
