import { ServerSessions } from '../../server/ServerSessions';
import type { FolderTask } from './FolderRun';
import { SyncProgress } from '../notify/progress';

/** Accounts that get no second connection, because their server has refused it or closed one of the two. */
const single = new Set<number>();

/** One of the connections of a sync. */
export type Connection = Pick<FolderTask, 'session' | 'progress' | 'onMany'>;

/**
 * Runs `work` over the connection of a sync, and also over a second one as soon as many letters arrive. Both take folders from
 * the same queue. If the second connection breaks, the first one does the rest.
 */
export async function withSecondConnection(
  accountId: number,
  { session, progress }: Connection,
  isWorkLeft: () => boolean,
  work: (by: Connection) => Promise<void>,
): Promise<void> {
  const own = ServerSessions.further();
  const quiet = new SyncProgress(progress.record, false);
  let helping: Promise<void> | undefined;
  const help = async () => {
    const second = await own.of(accountId);
    // List all folders once, or else the session sends a LIST command before it opens each folder.
    await second.fetchAllFoldersAsync();
    await (helping = work({ session: second, progress: quiet }));
    if (second.isDisconnected) single.add(accountId);
  };
  const goWithout = (error: unknown) => {
    single.add(accountId);
    console.error(error);
  };
  let helped: Promise<void> | undefined;
  const onMany = () => {
    if (isWorkLeft() && !single.has(accountId))
      helped ??= help()
        .catch(goWithout)
        .finally(() => own.end());
  };
  const first = { session, progress, onMany };
  await work(first);
  if (helped && session.isOver) {
    single.add(accountId);
    // The first connection has ended. End the second one too, or else the next sync would have to wait until it has fetched the
    // rest of a large folder.
    void own.end();
  }
  if (!helping) return;
  quiet.speakUp();
  await session.stayingConnected(() => helping!);
  await work(first);
}
