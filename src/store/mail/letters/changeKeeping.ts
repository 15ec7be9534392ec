import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { telling } from '../../user/telling';
import { messagesActions } from '../messagesSlice';
import { refsOf } from './changeLetterPlace';
import { inPortions, portionsOf } from './inPortions';
import { withConversations } from './withConversations';

interface Keeping {
  /** On this device alone; otherwise on their servers again. */
  readonly isKeptHere: boolean;
  /** Each letter is the last one shown of its conversation, which goes with it. */
  readonly areThreads?: boolean;
}

/** Takes letters from their servers, or puts them back there. */
export const changeKeeping = (
  route: string,
  letters: readonly MailMessage[],
  { isKeptHere, areThreads = false }: Keeping,
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const name = isKeptHere ? 'Перемещение писем на устройство' : 'Возвращение писем на сервер';
    const request = isKeptHere ? 'removeMessagesFromServer' : 'appendMessagesToServer';
    const all = areThreads ? await withConversations(letters) : letters;
    await dispatch(
      inPortions({ route, name, total: all.length }, portionsOf(all), async (portion) => {
        try {
          const results = await invokeBackend(request, refsOf(portion));
          const ids = results.flatMap(({ folderChanges }) => folderChanges?.changed ?? []).map(Number);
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
  });
