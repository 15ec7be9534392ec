import { SECTION } from '../../../constants/sections';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { reportAll } from '../../report';
import { waitAtMost } from '../../concurrency';
import { ServerSessions } from '../server/ServerSessions';
import { isRemoved } from '../sync/accountRun';
import { uploadUnfiledLetters } from './uploadUnfiledLetters';
import { trackUpload } from './saveSentCopy';

type Filed = Awaited<ReturnType<typeof uploadUnfiledLetters>>;

const NOTHING: Filed = { folderChanges: [], suberrors: [] };

/** How long a sync waits for the uploads before it fetches new mail. A large letter may take minutes. */
const PATIENCE_MS = 3000;

/** Ids of accounts with running uploads. */
const underWay = new Set<number>();

/**
 * Runs `uploadUnfiledLetters` for a sync. Uses a connection of its own, because the server may close it at any letter. After
 * `PATIENCE_MS` the sync goes on without waiting, and `autoSyncMail` reports the result later.
 */
export async function uploadUnfiledInBackground(accountId: number): Promise<Filed> {
  if (underWay.has(accountId)) return NOTHING;
  underWay.add(accountId);
  const sessions = new ServerSessions();
  const filing = uploadUnfiledLetters(sessions, accountId).finally(() => {
    underWay.delete(accountId);
    return sessions.end();
  });
  const filed = await waitAtMost(PATIENCE_MS, filing);
  if (!filed) trackUpload(filing.then((late) => tell(accountId, late)));
  return filed ?? NOTHING;
}

function tell(accountId: number, { folderChanges, suberrors }: Filed): void {
  if (isRemoved(accountId)) return;
  reportAll(suberrors, { service: SECTION.mail, operation: 'Сохранение писем на сервере' });
  const profileChanges = { accountId, folderChanges };
  sendMessageToRenderer('autoSyncMail', {
    data: [{ status: suberrors.length === 0, suberrors: [], profileChanges }],
  });
}
