import { SECTION } from '../../../constants/sections';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { reportAll } from '../../report';
import { waitAtMost } from '../../concurrency';
import { ServerSessions } from '../server/ServerSessions';
import { isRemoved } from '../sync/accountRun';
import { uploadUnfiledLetters } from './uploadUnfiledLetters';
import { noteFiling } from './saveSentCopy';

type Filed = Awaited<ReturnType<typeof uploadUnfiledLetters>>;

const NOTHING: Filed = { folderChanges: [], suberrors: [] };

/** New mail waits no longer: a large letter takes minutes over a slow connection, and some servers fall silent over one. */
const PATIENCE_MS = 3000;

/** Accounts whose letters are on their way to their server. */
const underWay = new Set<number>();

/**
 * Does `uploadUnfiledLetters` for a synchronisation, over a connection of its own: the server may break off at each letter. What takes long
 * goes on beside that one and the next, and `autoSyncMail` tells what has come of it.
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
  if (!filed) noteFiling(filing.then((late) => tell(accountId, late)));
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
