import { MailError } from '../../../../platform/mail/connection/MailError';
import { FolderFlag } from '../../../constants';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MessageRef, MoveMessagesRequest } from '../../../types/mailRequests';
import type { MailOperationResult, ProfileChanges } from '../../../types/mailResults';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { withSessions } from '../server/ServerSessions';
import { titleEnding } from '../sessions/statuses';
import { moveFromOtherAccounts } from './moveFromOtherAccounts';
import { moveLetters, storeMove } from './moveLetters';
import { moveOnPopAccount } from './moveOnPopAccount';

export { moveMessagesToAnotherAccount } from './moveToAnotherAccount';

const notMoved = (error: unknown): ErrorMsg =>
  asErrorMsg(error, 'movingMessagesToFolders', {
    title: `Не удалось переместить сообщение${titleEnding(error)}`,
  });

const isTrash = (folderId: number): boolean =>
  (dataBase.getFolderFlags(folderId) & FolderFlag.FolderFlagTrash) !== 0;

const isGone = (error: unknown): boolean => error instanceof MailError && error.failure === 'gone';

/** Error for letters that were deleted from the store after the window read them. */
const gone = (): ErrorMsg =>
  notMoved(new Error('Письма здесь больше нет, его удалила или переместила другая программа'));

/**
 * Moves letters to another folder of their account. `isFolderNotExist` means that the present folder of the letters is about to
 * be deleted: they are then stored only on this device, without a folder, and the result is undefined.
 */
export async function movingMessagesToFolders({
  accountId,
  messagesToMove,
  targetFolderId,
  shownFolderId,
  isFolderNotExist,
}: MoveMessagesRequest): Promise<MailOperationResult | undefined> {
  try {
    if (isFolderNotExist) {
      await leaveFolder(messagesToMove);
      return undefined;
    }
    if (!dataBase.getFolderById(targetFolderId).name)
      throw failure({
        title: 'Не удалось найти папку назначения',
        text: `movingMessagesToFolders: target folder id = ${targetFolderId}`,
      });
    const places = dataBase.getMessagePlaces(messagesToMove.map(({ id }) => id));
    const stored = messagesToMove.filter(({ id }) => places.has(id));
    const missing = stored.length < messagesToMove.length && !isTrash(targetFolderId) ? [gone()] : [];
    const sources = new Map(stored.map(({ id, folderId }) => [id, places.get(id)?.folderId ?? folderId]));
    for (const [id, folderId] of sources) if (folderId === targetFolderId) sources.delete(id);
    const elsewhere = [...places.values()].filter(
      (place) => sources.has(place.id) && place.accountId !== accountId && place.localMessage !== 1,
    );
    const away = new Map(elsewhere.map(({ id, folderId }) => [id, folderId]));
    for (const id of away.keys()) sources.delete(id);
    const moved = await moveWithinAccount(accountId, sources, targetFolderId, shownFolderId);
    const result = { ...moved, suberrors: [...missing, ...moved.suberrors] };
    if (elsewhere.length === 0) return result;
    const failures = await moveFromOtherAccounts(elsewhere, targetFolderId);
    const { folderChanges } = changesNow(accountId, away, targetFolderId);
    return {
      ...result,
      suberrors: [...result.suberrors, ...failures],
      profileChanges: {
        accountId,
        folderChanges: [...(moved.profileChanges?.folderChanges ?? []), ...folderChanges],
      },
    };
  } catch (error) {
    throw notMoved(error);
  }
}

/** Takes letters out of a folder that is about to be deleted. They are then stored only on this device, with `folderId` 0. */
function leaveFolder(letters: readonly MessageRef[]): Promise<void> {
  const places = dataBase.getMessagePlaces(letters.map(({ id }) => id));
  const left = letters.filter(({ id, folderId }) => places.get(id)?.folderId === folderId);
  return storeMove(
    left.map(({ id }) => ({ previewId: id })),
    { folderId: 0, makeLocal: true },
  );
}

/** `sources` maps the ids of letters to those of their current folders. */
async function moveWithinAccount(
  accountId: number,
  sources: ReadonlyMap<number, number>,
  targetFolderId: number,
  shownFolderId?: number,
): Promise<MailOperationResult> {
  if (dataBase.getMailAccount(accountId).incomeProtocol !== 'pop')
    return moveOnImapAccount(accountId, sources, targetFolderId, shownFolderId);
  const moved = await moveOnPopAccount(accountId, [...sources.keys()], targetFolderId);
  return { ...moved, profileChanges: changesNow(accountId, sources, targetFolderId) };
}

async function moveOnImapAccount(
  accountId: number,
  sources: ReadonlyMap<number, number>,
  targetFolderId: number,
  shownFolderId?: number,
): Promise<MailOperationResult> {
  const copies = dataBase.getCopies([...sources.keys()]);
  const isThrownAway = isTrash(targetFolderId);
  const isAllMail = (folderId: number) =>
    (dataBase.getFolderFlags(folderId) & FolderFlag.FolderFlagAllMail) !== 0;
  const label = shownFolderId && !isAllMail(shownFolderId) ? shownFolderId : undefined;
  // On services with labels, a letter has a copy for each label, and a moved conversation includes them all. The trash gets one
  // copy, and the others are deleted below. Any other target gets only the copy in the folder that the user sees, and the letter
  // keeps its other labels.
  const staying = copies.filter(
    ({ id, folderId, copyOf }) =>
      sources.has(id) && (isThrownAway ? copyOf < id : isAllMail(folderId) || sources.get(copyOf) === label),
  );
  const moved = new Map(sources);
  for (const { id } of staying) moved.delete(id);
  const failures = await withSessions((sessions) => moveLetters(sessions, [...moved.keys()], targetFolderId));
  const gone = copies.filter(
    ({ folderId, copyOf }) =>
      isThrownAway && moved.has(copyOf) && !failures.has(copyOf) && folderId !== targetFolderId,
  );
  // Another program has already deleted these letters on the server. The user wanted them in the trash, so this is no failure.
  const deleted = [...failures.keys()].filter((id) => isThrownAway && isGone(failures.get(id)));
  await dataBase.removeMessages([...gone.map(({ id }) => id), ...deleted]);
  const profileChanges = changesOf(accountId, sources, targetFolderId, (id) => !failures.has(id));
  const left = [...gone, ...deleted.map((id) => ({ id, folderId: sources.get(id)! }))].map(
    ({ id, folderId }) => ({ folderId, recieved: [], changed: [], removed: [id] }),
  );
  for (const id of deleted) failures.delete(id);
  return {
    status: true,
    suberrors: [...new Set(failures.values())].map(notMoved),
    profileChanges: { ...profileChanges, folderChanges: [...profileChanges.folderChanges, ...left] },
  };
}

/**
 * Returns the changes for the window. The failures do not tell which letters were moved, so those that are in the target folder
 * now count as moved.
 */
function changesNow(
  accountId: number,
  sources: ReadonlyMap<number, number>,
  targetFolderId: number,
): ProfileChanges {
  const places = dataBase.getMessagePlaces([...sources.keys()]);
  const isMoved = (id: number) => places.get(id)?.folderId === targetFolderId;
  return changesOf(accountId, sources, targetFolderId, isMoved);
}

function changesOf(
  accountId: number,
  sources: ReadonlyMap<number, number>,
  targetFolderId: number,
  isMoved: (id: number) => boolean,
): ProfileChanges {
  const ids = [...sources.keys()];
  const unchanged = { recieved: [], changed: [], removed: [] };
  const left = [...groupByKey(ids, (id) => sources.get(id)!)].map(([folderId, letters]) => ({
    ...unchanged,
    folderId,
    removed: letters.filter(isMoved),
  }));
  const recieved = ids.filter(isMoved).map((id) => dataBase.getUidById(id));
  return { accountId, folderChanges: [...left, { ...unchanged, folderId: targetFolderId, recieved }] };
}
