import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { LetterPlaceResult, ThreadsPlaceResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import { refsOf } from './changeLetterPlace';
import { inPortions, portionsOf } from './inPortions';

type Result = LetterPlaceResult | ThreadsPlaceResult;

async function ask(letters: readonly MailMessage[], isKeptHere: boolean, areThreads: boolean) {
  if (!areThreads)
    return invokeBackend(isKeptHere ? 'removeMessagesFromServer' : 'appendMessagesToServer', refsOf(letters));
  const threadIds = [...new Set(letters.map(({ threadId }) => threadId))];
  return [await invokeBackend(isKeptHere ? 'removeThreadsFromServer' : 'appendThreadsToServer', threadIds)];
}

function changedIds(result: Result): number[] {
  const changes = 'folderChanges' in result ? [result.folderChanges] : [];
  const inProfile = 'profileChanges' in result ? (result.profileChanges?.folderChanges ?? []) : [];
  return [...changes, ...inProfile].flatMap((folder) => folder?.changed ?? []).map(Number);
}

interface Keeping {
  /** On this device alone; otherwise on their servers again. */
  readonly isKeptHere: boolean;
  /** Each letter stands for its conversation. */
  readonly areThreads?: boolean;
}

/** Takes letters from their servers, or puts them back there. */
export const changeKeeping =
  (
    route: string,
    letters: readonly MailMessage[],
    { isKeptHere, areThreads = false }: Keeping,
  ): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const name = isKeptHere ? 'Перемещение писем на устройство' : 'Возвращение писем на сервер';
    await dispatch(
      inPortions({ route, name, total: letters.length }, portionsOf(letters), async (portion) => {
        try {
          const results: readonly Result[] = await ask(portion, isKeptHere, areThreads);
          const ids = results.flatMap(changedIds);
          dispatch(messagesActions.setMessagesIsLocal({ ids, isLocal: isKeptHere }));
          return { failures: [], isHopeless: false };
        } catch (failures) {
          if (!Array.isArray(failures)) throw failures;
          // Letters that were changed all the same are shown by the lists, which are read again.
          return { failures: failures as ErrorMsg[], isHopeless: true };
        }
      }),
    );
    dispatch(messagesActions.markListsStale(undefined));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
  };
