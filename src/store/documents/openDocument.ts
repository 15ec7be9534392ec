import type { DocumentFileEntry } from '../../types/documents';
import { timestampOf } from '../../shared/timestampOf';
import { tabFolder } from '../../shared/tabFolder';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily, tabKey } from '../user/routes';
import { tellFailure } from '../user/tellFailure';
import { telling } from '../user/telling';
import { checkAttachmentsAvailability } from './attachments';
import { checkChangedOutside } from './checkSignatures';
import { signatureVerdict } from './signatureVerdict';

const isTrusted = ({ signProps }: DocumentFileEntry): boolean =>
  ['valid', 'awaited'].includes(signatureVerdict(signProps) ?? '');

const changed = ({ name }: DocumentFileEntry) => ({
  title: `Документ ${name} не открыт`,
  text: 'Он изменился после проверки, и подпись больше не действительна',
  service: 'Документы',
  operation: 'Открытие документа',
  timestamp: timestampOf(),
});

/**
 * Opens a document of a tab with the system's program for it. Of a signed or encrypted file that is what is inside, taken
 * out into the folder of the tab; of a detached signature the signed document.
 */
export const openDocument =
  (route: string, file: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { found, failures } = await checkAttachmentsAvailability([file]);
    dispatch(tellFailure(route, failures));
    if (found.length === 0) return;
    const [now = file] = await dispatch(checkChangedOutside(route, [file]));
    // Somebody has put another document into the place of the one that the row speaks of.
    if (isTrusted(file) && !isTrusted(now)) return void dispatch(tellFailure(route, [changed(file)]));
    const { path, signProps } = now;
    await dispatch(
      telling(route, () =>
        requestMain('openPath', {
          path: signProps?.[0]?.originalFile ?? path,
          tabDirName: tabFolder({ route: routeFamily(route), index: tabKey(route) }),
        }),
      ),
    );
  };
