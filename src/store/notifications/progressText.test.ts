/*
 * Checks the progress text alone, then through the reducer that queues running syncs and shows the
 * first one.
 */
import { expect, it } from 'vitest';
import { addNotification, notificationsSlice } from './notificationsSlice';
import { progressText } from './progressText';

const whole = {
  syncType: 'Полная',
  accountName: 'Work',
  curAccount: 2,
  accountsTotal: 3,
  folderName: 'INBOX',
  curFolder: 4,
  foldersTotal: 10,
  currentMessage: 25,
  messagesTotal: 200,
};

// 25 of 200 is 12.5 %, rounded down to 12. Totals of 1 hide the counters and a message total of 0
// hides the percentage, but the space after the folder name stays.
it.each([
  [whole, 'Полная синхронизация, Work 2/3, INBOX  4/10, проверка папки 12%'],
  [{ ...whole, accountsTotal: 1, foldersTotal: 1, messagesTotal: 0 }, 'Полная синхронизация, Work, INBOX '],
  [{ ...whole, endOfSynchronization: true }, ''],
])('tells how far a synchronisation has come: %#', (info, text) => expect(progressText(info)).toBe(text));

it('shows one run until it ends, whatever others tell meanwhile, and forgets those of a process that has died', () => {
  const full = { syncType: 'Полная', run: 1, process: 'a' };
  const fast = { syncType: 'Быстрая', run: 2, process: 'a' };
  const shown: string[] = [];
  let state = notificationsSlice.getInitialState();
  // Order matters, as each step builds on the state before it. The quick sync is queued only once
  // it has 9 letters, behind the full one.
  for (const syncStatInfo of [
    full,
    fast,
    { ...fast, messagesTotal: 9 },
    { ...full, accountName: 'Work' },
    { ...full, endOfSynchronization: true },
    { ...fast, endOfSynchronization: true },
    full,
    { ...fast, process: 'b' },
  ]) {
    state = notificationsSlice.reducer(state, addNotification({ syncStatInfo }));
    shown.push(state.currentNotification);
  }
  const [alone, named] = ['Полная синхронизация', 'Полная синхронизация, Work'];
  const next = 'Быстрая синхронизация, проверка папки 0%';
  // The last text is empty because process `b` drops the run of `a`, and its own quick sync has no
  // letters.
  expect(shown).toEqual([alone, alone, alone, named, next, '', alone, '']);
});
