/*
 * Moves letters between their servers and this device in batches. Drafts that will be encrypted
 * are sorted out first and reported, the rest go through `processInBatches`, and the lists and
 * folders are reloaded at the end.
 */
import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { findToEncrypt } from '../drafts/draftMetadata';
import { messagesActions } from '../messagesSlice';
import { refsOf } from './changeLetterPlace';
import { processInBatches, splitIntoBatches } from './processInBatches';

const staysHere = (count: number) => ({
  title: count > 1 ? `Черновики остались на устройстве: ${count}` : 'Черновик остался на устройстве',
  text: 'Письмо будет зашифровано, а на сервере его текст могли бы прочитать другие',
  service: SECTION.mail,
  timestamp: timestampOf(),
});

/**
 * Removes letters from their servers, so that only this device has them (`isKeptHere`), or puts them back there. Drafts that will
 * be encrypted are not put back.
 */
export const setLocalOnly = (
  route: string,
  letters: readonly MailMessage[],
  isKeptHere: boolean,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    // Only the way back to the server needs this check, since removing letters from there reveals
    // nothing.
    const secret = isKeptHere ? new Set() : await findToEncrypt(letters);
    if (secret.size > 0) dispatch(notifyFailure(route, [staysHere(secret.size)]));
    const changing = letters.filter((letter) => !secret.has(letter));
    // Shown as progress only if more than one batch size of letters is changing.
    const name = isKeptHere ? 'Перемещение писем на устройство' : 'Возвращение писем на сервер';
    const request = isKeptHere ? 'removeMessagesFromServer' : 'appendMessagesToServer';
    await dispatch(
      processInBatches(
        { route, name, total: changing.length },
        splitIntoBatches(changing),
        async (portion) => {
          const results = await invokeBackend(request, refsOf(portion));
          // Only the letters that the backend reports as changed get the new state, so those that
          // failed in a batch keep their old one.
          const ids = results.flatMap(({ folderChanges }) => folderChanges?.changed ?? []).map(Number);
          dispatch(messagesActions.setMessagesIsLocal({ ids, isLocal: isKeptHere }));
          // A batch is hopeless if some result failed and none changed anything. With one failed
          // and one changed result, work goes on; a hopeless batch ends it only if its errors are
          // already known.
          return {
            failures: results.flatMap(({ suberrors }) => suberrors),
            isHopeless:
              results.some(({ status }) => !status) && !results.some((result) => result.messagesChanged),
          };
        },
      ),
    );
    // Failures within the batches are caught by `processInBatches`, so this also runs after a
    // partly failed move, when some letters may have changed.
    dispatch(messagesActions.markListsStale(undefined));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
  });
