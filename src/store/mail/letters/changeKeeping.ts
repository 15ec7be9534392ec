/*
 * Asks the backend, portion by portion, to take letters off their servers or put them back, and
 * sets the local mark of those that the replies report as changed. Lists and folders are marked
 * for renewal once, after the last portion.
 */
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { telling } from '../../user/telling';
import { messagesActions } from '../messagesSlice';
import { refsOf } from './changeLetterPlace';
import { inPortions, portionsOf } from './inPortions';

/** Takes letters from their servers, so that they are on this device alone, or puts them back there. */
export const changeKeeping = (
  route: string,
  letters: readonly MailMessage[],
  isKeptHere: boolean,
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const name = isKeptHere ? 'Перемещение писем на устройство' : 'Возвращение писем на сервер';
    const request = isKeptHere ? 'removeMessagesFromServer' : 'appendMessagesToServer';
    await dispatch(
      inPortions({ route, name, total: letters.length }, portionsOf(letters), async (portion) => {
        const results = await invokeBackend(request, refsOf(portion));
        // A reply without `folderChanges` adds no ids, so its letters keep the mark they had.
        const ids = results.flatMap(({ folderChanges }) => folderChanges?.changed ?? []).map(Number);
        dispatch(messagesActions.setMessagesIsLocal({ ids, isLocal: isKeptHere }));
        // A portion is hopeless when something failed and nothing changed. One refused letter
        // among 200 that succeed does not make it so.
        return {
          failures: results.flatMap(({ suberrors }) => suberrors),
          isHopeless:
            results.some(({ status }) => !status) && !results.some((result) => result.messagesChanged),
        };
      }),
    );
    dispatch(messagesActions.markListsStale(undefined));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
  });
