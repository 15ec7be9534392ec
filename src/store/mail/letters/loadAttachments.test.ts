/*
 * Runs `loadAttachments` against a real store with a mocked backend that lists no files for a
 * letter said to contain some. Each case checks whether the stored list survives and which error
 * title reaches the route.
 */
import { expect, it, vi } from 'vitest';
import { FolderFlag } from '../../../constants/mailFlags';
import { initNewMessage } from '../../../shared/mail/mailMessages';
import { createAppStore } from '../../createAppStore';
import { messagesActions, messagesSlice } from '../messagesSlice';
import type { MailFolderEntry } from '../messagesState';
import { loadAttachments } from './loadAttachments';

/**
 * `vi.mock` is hoisted above the imports, so the mock its factory uses must be hoisted too.
 */
const ask = vi.hoisted(() => vi.fn());
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));
vi.mock('../../requests/drafts', () => ({ newestVersion: async () => 8 }));

it.each([
  ['has gone', undefined, 1, 'Письма здесь больше нет'],
  ['is a draft that was stored anew', undefined, 1, undefined, 3],
  ['cannot be read', { containAttachments: 1 }, 1, 'Не удалось прочитать вложения письма'],
  ['has lost them', { containAttachments: 0 }, 0, undefined],
])('shows the files of a letter as they were when it %s', async (_, letter, count, title, Folder_ID = 4) => {
  const answers = {
    listAttachments: async () => [],
    getMessagesByIds: () => (letter ? Promise.resolve([letter]) : Promise.reject(new Error())),
  };
  // Without clearing, the `[7]` request from the first case would fail the draft case's check
  // below.
  ask.mockClear().mockImplementation((name: keyof typeof answers) => answers[name]());
  const store = createAppStore([messagesSlice]);
  const files = [{ id: 1, previewId: 7, filename: 'счёт.pdf' }];
  // One file is stored beforehand, so a count of 1 means the old list was kept and 0 that the
  // empty answer replaced it.
  store.dispatch(messagesActions.saveMailAttachFiles({ id: 7, files }));
  const drafts = { id: 3, flags: FolderFlag.FolderFlagDrafts, parsedFlags: {} } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [drafts] }));
  const message = initNewMessage({ Message_ID: '7@a', profileId: 1 });
  // With `containFiles` at 0, the empty answer would be saved at once, without looking further.
  const shown = { ...message, id: 7, containFiles: 1, Folder_ID };
  await store.dispatch(loadAttachments('/mail', shown));
  // The worker would log an error for each letter that no longer exists.
  if (Folder_ID === 3) expect(ask).not.toHaveBeenCalledWith('getMessagesByIds', [7]);
  const { messages, user } = store.getState();
  expect(messages.attachFiles[7]).toHaveLength(count);
  expect(user.errors['/mail']?.[0]?.title).toBe(title);
});
