import { ServerSessions } from '../../server/ServerSessions';
import type { FolderTask } from './FolderRun';
import { SyncProgress } from '../notify/progress';

/** Accounts whose server has refused a second connection, or broken off one of the two: some drop the first one for it. */
const single = new Set<number>();

/** What a run fetches letters with. */
export type Connection = Pick<FolderTask, 'session' | 'progress' | 'onMany'>;

/**
 * Does work over the connection of a run, and from the moment when many letters come over a second one, too. Each takes from
 * what is left until there is nothing; what the second one has not done because it has broken, the first one does at the end.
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
    // Without a list it would ask for each folder before it opens it.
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
    // The next run is not to wait until the second one has come to the end of a large folder.
    void own.end();
  }
  if (!helping) return;
  quiet.speakUp();
  await session.stayingConnected(() => helping!);
  await work(first);
}
