/*
 * Cuts the connection at each server change of an action in turn, before and after that change,
 * and checks that the letter then exists in just one permitted place. Each round receives a fresh
 * letter, arms `cutAt`, runs the action and lifts the fault. `finishActionsOfAccount` then settles
 * the interrupted action, as a later sync would. `whereIs` reports the outcome, which must equal
 * one of the action's `places`.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { dataBase } from '../../singletons';
import { cutAt } from '../interceptions.fixture';
import { receive, useMailServer, whereIs, type StoredAccount } from '../mailServer.fixture';
import { finishActionsOfAccount } from '../server/runLetterAction';
import { withSessions } from '../server/ServerSessions';
import { deleteMessageFromBasket } from './deleteMessage';
import { appendMessagesToServer, removeMessagesFromServer } from './serverCopies';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from './moveMessages';

/**
 * The whole list is compared, so a second copy in another folder fails the test just as a lost
 * letter does.
 */
const on = (folder: string) => ({ onServer: [`${folder}, as stored`], localMessage: 0, isSettled: true });
const HERE = { onServer: [], localMessage: 1, isSettled: true };
/** The next sync deletes the letter here. */
const GONE_FROM_SERVER = { onServer: [], localMessage: 0, isSettled: true };

interface Action {
  readonly name: string;
  readonly run: (id: number, anna: StoredAccount, boris: StoredAccount) => Promise<unknown>;
  /** The states that are allowed for the letter afterwards. */
  readonly places: readonly object[];
  readonly isLocal?: boolean;
}

const refTo = ({ accountId, folders }: StoredAccount, id: number) => ({
  id,
  accountId,
  folderId: folders.INBOX,
  messageId: null,
});

const moveTo = (account: StoredAccount, id: number, targetFolderId: number) =>
  movingMessagesToFolders({
    accountId: account.accountId,
    messagesToMove: [refTo(account, id)],
    targetFolderId,
  });

const ACTIONS: readonly Action[] = [
  {
    name: 'a move',
    run: (id, anna) => moveTo(anna, id, anna.folders.Trash),
    places: [on('INBOX'), on('Trash')],
  },
  {
    name: 'a move to a folder of this computer',
    run: (id, anna) => {
      dataBase.run('UPDATE Folder SET local = 1 WHERE id = ?', anna.folders.Archive);
      return moveTo(anna, id, anna.folders.Archive);
    },
    places: [on('INBOX'), HERE],
  },
  {
    name: 'a move to another account',
    run: (id, anna, boris) =>
      moveMessagesToAnotherAccount({
        previewIds: [id],
        sourceAccountId: anna.accountId,
        sourceFolderId: anna.folders.INBOX,
        targetAccountId: boris.accountId,
        targetFolderId: boris.folders.Archive,
      }),
    places: [on('INBOX'), on('Archive')],
  },
  { name: 'keeping it here', run: (id) => removeMessagesFromServer([id]), places: [on('INBOX'), HERE] },
  {
    name: 'putting it back',
    run: (id) => appendMessagesToServer([id]),
    places: [on('INBOX'), HERE],
    isLocal: true,
  },
  {
    name: 'its deletion',
    run: (id, anna) => {
      const { accountId, folders } = anna;
      // The reference names the inbox, not the trash, so the filter for restored letters lets it
      // through and the letter is deleted from the inbox.
      return deleteMessageFromBasket({
        accountId,
        folderId: folders.Trash,
        messagesToRemove: [refTo(anna, id)],
      });
    },
    places: [on('INBOX'), GONE_FROM_SERVER],
  },
];

afterEach(() => vi.restoreAllMocks());

describe.each([
  ['with all extensions', undefined],
  ['of the oldest kind', 'IMAP4rev1'],
])('on a server %s', (_, capabilities) => {
  const { anAccount } = useMailServer(capabilities);

  it.each(ACTIONS)(
    'a letter is there once wherever $name is cut off',
    async ({ name, run, places, isLocal }) => {
      // Gives each action its own pair of accounts, so that a folder made local by one action
      // stays a server folder for the others.
      const number = ACTIONS.findIndex((action) => action.name === name);
      const [anna, boris] = [await anAccount(`a${number}@x`), await anAccount(`b${number}@x`)];
      // The inner loop ends with the first run that makes too few changes to reach the cut: an
      // action with two changes is cut at steps 0 and 1 and runs through at step 2.
      for (const isDone of [false, true])
        for (let isCut = true, step = 0; isCut; step++) {
          const id = await receive(anna);
          if (isLocal) await removeMessagesFromServer([id]);
          const cut = cutAt(step, isDone);
          await run(id, anna, boris).catch(() => {});
          isCut = cut.isReached();
          // Lift the cut first: it stops every later IMAP command, so nothing could be finished
          // through it.
          vi.restoreAllMocks();
          await withSessions(async (sessions) => {
            for (const { accountId } of [anna, boris])
              expect(await finishActionsOfAccount(sessions, accountId)).toEqual([]);
          });
          // A missing row is right only after a deletion that ran through uncut; a deletion that
          // was cut off must leave the row here.
          if (dataBase.getPreviewById(id)) expect(places).toContainEqual(await whereIs(id, anna, boris));
          else expect([name, isCut]).toEqual(['its deletion', false]);
        }
    },
  );
});
