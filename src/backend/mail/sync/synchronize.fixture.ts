import type { MessageRef } from '../../../types/mailRequests';
import { openStores } from '../../openStores';
import { dataBase } from '../../singletons';
import { deleteMessageFromBasket } from '../letters/deleteMessage';
import { appendMessagesToServer, removeMessagesFromServer } from '../letters/serverCopies';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from '../letters/moveMessages';
import { saveFlags } from '../letters/saveFlags';
import { threadThresholds } from './saving/saveLettersInThread';
import { synchronizeAllMailAccounts } from './synchronizeAllMailAccounts';

/**
 * Syncs all accounts, fast and full in turns: twice, or until it is killed. In the second case a simulated user also changes the
 * letters whose Message-ID begins with an even number.
 */
const isTwice = process.argv[2] === 'twice';

export interface FromChild {
  readonly suberrors?: readonly unknown[];
  /** The Message-ID of a letter that the simulated user deletes now. */
  readonly deleting?: string;
}
const say = (message: FromChild) => process.send!(message);

const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(Math.random() * list.length)];

const ACTIONS: readonly ((letter: MessageRef) => Promise<unknown>)[] = [
  (letter) => {
    const { accountId } = letter;
    const targetFolderId = pick(dataBase.getMessagesFolders(accountId))!.id;
    return movingMessagesToFolders({ accountId, messagesToMove: [letter], targetFolderId });
  },
  ({ id, accountId: sourceAccountId, folderId: sourceFolderId }) => {
    const targetAccountId = dataBase
      .getActiveMailAccounts()
      .find((other) => other.id !== sourceAccountId)!.id;
    const targetFolderId = pick(dataBase.getMessagesFolders(targetAccountId))!.id;
    const target = { targetAccountId, targetFolderId };
    return moveMessagesToAnotherAccount({ previewIds: [id], sourceAccountId, sourceFolderId, ...target });
  },
  ({ id: previewId, ...place }) => saveFlags([{ ...place, previewId, isViewed: Math.random() < 0.5 }]),
  ({ id }) => removeMessagesFromServer([id]),
  ({ id }) => appendMessagesToServer([id]),
  (letter) => {
    say({ deleting: letter.messageId! });
    return deleteMessageFromBasket({ ...letter, messagesToRemove: [letter] });
  },
];

async function act(): Promise<void> {
  for (;;) {
    const letter = pick(
      dataBase.rows<MessageRef>(
        `SELECT Preview.id, folderId, accountId, messageId FROM Preview JOIN MailAccount ON MailAccount.id = accountId
         WHERE inactive = 0 AND CAST(messageId AS INTEGER) % 2 = 0`,
      ),
    );
    if (letter) await pick(ACTIONS)!(letter);
    else await new Promise((resolve) => setImmediate(resolve));
  }
}

openStores('worker');
// With a low limit, letters are stored in threads, as if thousands had arrived.
threadThresholds.letters = pick([0, 20])!;
if (!isTwice) void act();
for (let run = 1; run <= 2 || !isTwice; run++) {
  const results = await synchronizeAllMailAccounts(run % 2 === 1);
  say({ suberrors: results.flatMap(({ result }) => result.suberrors) });
}
process.exit();
