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
 * Sends changes that were made here while the server was unreachable, and completes what a killed process has begun. Returns the
 * folders that have changed because letters were uploaded or old drafts deleted.
 */
export async function sendOwnChanges(
  { accountId, sessions, fastSync }: OwnChanges,
  failures: RunFailures,
): Promise<readonly FolderChanges[]> {
  // Do this before letters are compared, or else a half-finished move would look like a change by another program.
  if (!fastSync) {
    const reasons = new Set((await finishActionsOfAccount(sessions, accountId)).map(messageOf));
    failures.add(reasons, 'Не удалось завершить действие с письмом');
  }
  const unsent = dataBase.getUnsentFlags(accountId).map(({ previewId }) => previewId);
  failures.add(await sendFlags(sessions, unsent), 'Не удалось обновить состояние флагов');
  failures.add(await resumeInterruptedLetters(accountId));
  // Marks the errors so far as not caused by the connection, in case it breaks during the upload.
  failures.isConnected();

  const filed = await uploadUnfiledInBackground(accountId);
  failures.add(filed.suberrors);
  return filed.folderChanges;
}
