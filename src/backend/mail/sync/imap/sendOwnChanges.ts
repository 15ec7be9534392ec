import type { FolderChanges } from '../../../../types/mailResults';
import { messageOf } from '../../../failure';
import { dataBase } from '../../../singletons';
import { sendFlags } from '../../letters/sendFlags';
import { uploadUnfiledInBackground } from '../../sending/uploadUnfiledInBackground';
import { finishActionsOfAccount } from '../../server/runLetterAction';
import type { ServerSessions } from '../../server/ServerSessions';
import { resumeInterruptedLetters } from '../processing/resumeInterruptedLetters';
import type { RunFailures } from '../RunFailures';

interface OwnChanges {
  readonly accountId: number;
  readonly sessions: ServerSessions;
  readonly fastSync: boolean;
}

/**
 * Sends to the server what was done here while it was away, and finishes what a killed process has begun. Gives the folders
 * in which letters have got their place on the server.
 */
export async function sendOwnChanges(
  { accountId, sessions, fastSync }: OwnChanges,
  failures: RunFailures,
): Promise<readonly FolderChanges[]> {
  // Before letters are compared: the server would show traces of what was cut off as the deeds of others.
  if (!fastSync) {
    const reasons = new Set((await finishActionsOfAccount(sessions, accountId)).map(messageOf));
    failures.add(reasons, 'Не удалось завершить действие с письмом');
  }
  const unsent = dataBase.getUnsentFlags(accountId).map(({ previewId }) => previewId);
  failures.add(await sendFlags(sessions, unsent), 'Не удалось обновить состояние флагов');
  failures.add(await resumeInterruptedLetters(accountId));
  // What has failed so far keeps its own reason, also when the connection breaks while letters are filed.
  failures.isConnected();

  const filed = await uploadUnfiledInBackground(accountId);
  failures.add(filed.suberrors);
  return filed.folderChanges;
}
