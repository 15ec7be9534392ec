import { createSelector } from '@reduxjs/toolkit';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageRef } from '../../../types/mailRequests';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import { selectShownList } from '../messagesSlice';

const NONE: readonly number[] = [];

/** Letters that an action is for: the ticked ones, or else the selected one. */
export const selectTargetIds = createSelector(
  [
    ({ messages }: RootState) => messages.checkedMessagesIds,
    ({ messages }: RootState) => messages.selectedMessageId,
  ],
  (checked, selected) => (checked.length > 0 ? checked : selected ? [selected] : NONE),
);

/** The letters themselves, also when the list has been scrolled far away from them. */
export const selectTargets = createSelector(
  [
    selectTargetIds,
    ({ messages }: RootState) =>
      messages.checkedMessagesIds.length > 0 ? undefined : selectShownList({ messages }),
    ({ messages }: RootState) => messages.lists.ticked,
    ({ messages }: RootState) => messages.messagesToView[0],
  ],
  (ids, shown, ticked, opened = []): readonly MailMessage[] => {
    const known = shown ? [...opened, ...Object.values(shown.rows)] : Object.values(ticked?.rows ?? {});
    const letters = new Map(known.map((letter) => [letter.id, letter]));
    return ids.flatMap((id) => letters.get(id) ?? []);
  },
);

/** A row of the list stands for a whole conversation. */
export const selectIsGrouped = (state: RootState): boolean =>
  Boolean(selectChosenAccount(state)?.mailAccountCommonParams?.lettersGrouping);

/** What the letters are for the worker; a conversation stands for all its letters. */
export const refsOf =
  (letters: readonly MailMessage[]): AppThunk<Promise<MessageRef[]>> =>
  async (_dispatch, getState) => {
    const threads = selectIsGrouped(getState()) ? letters.filter(({ threadId }) => threadId) : [];
    const single = letters.filter((letter) => !threads.includes(letter));
    const rows = await Promise.all([
      threads.length > 0
        ? invokeBackend('getMessagesThreadsById', [...new Set(threads.map(({ threadId }) => threadId))])
        : [],
      single.length > 0
        ? invokeBackend(
            'getMessagesByIds',
            single.map(({ id }) => id),
          )
        : [],
    ]);
    return rows.flat().map(({ id, folderId, accountId, messageId, threadId }) => ({
      id,
      folderId,
      accountId: accountId ?? 0,
      messageId,
      threadId: threadId ?? undefined,
    }));
  };
