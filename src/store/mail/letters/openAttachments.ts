import type { ListedAttachment } from '../../../types/messageAttachment';
import { isSignatureExtension } from '../../../shared/extensions';
import { contactsActions } from '../../contacts/contactsSlice';
import { listed } from '../../documents/archive';
import { openSignTab, openVerifyTab } from '../../documents/openTabs';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { telling } from '../../user/telling';

/** Where the user wants them; several go into one archive. */
export const saveAttachments = (
  route: string,
  attachedFiles: readonly ListedAttachment[],
): AppThunk<Promise<void>> => telling(route, () => requestMain('saveFile', { attachedFiles }));

/** Asks into which address book the contacts of a file are to go. */
export const importAttachedContacts = (
  route: string,
  attachment: ListedAttachment,
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const { contentPath } = attachment;
    if (contentPath) {
      dispatch(contactsActions.setImportedFile({ path: contentPath, isAttachFile: true }));
      return;
    }
    // What came encrypted is stored so.
    const [written] = (await requestMain('saveFileInTmp', { attachedFiles: [attachment] })) ?? [];
    if (written) dispatch(contactsActions.setImportedFile({ path: written.path }));
  });

/** "договор(1).pdf.sig" may be the second signature of "договор.pdf". */
const COUNTER = /\(\d+\)(?=(\.[^.]+)+$)/;

/** The document that a detached signature is checked against, as the letter names it. */
function documentOf(
  { filename }: ListedAttachment,
  letter: readonly ListedAttachment[],
): ListedAttachment | undefined {
  const extension = /\.[^.]*$/.exec(filename ?? '')?.[0];
  if (!isSignatureExtension(extension)) return undefined;
  const name = filename!.slice(0, -extension!.length).normalize();
  return [name, name.replace(COUNTER, '')]
    .map((wanted) => letter.find((one) => one.filename?.normalize() === wanted))
    .find(Boolean);
}

/**
 * Opens copies: with the system's program, or in a new tab that signs or verifies them. Of the other files of the `letter`,
 * the documents of detached signatures lie beside these then.
 */
export const openAttachments = (
  route: string,
  chosen: readonly ListedAttachment[],
  how: 'system' | 'sign' | 'verify',
  letter: readonly ListedAttachment[] = chosen,
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const justOpen = how === 'system';
    const documents = justOpen ? [] : chosen.flatMap((file) => documentOf(file, letter) ?? []);
    const attachedFiles = [...new Set([...chosen, ...documents])];
    const written = await requestMain('saveFileInTmp', { attachedFiles, justOpen });
    if (!written) return;
    const files = listed(written.slice(0, chosen.length));
    dispatch(
      how === 'sign'
        ? openSignTab({ files, parentRoute: route, askedIn })
        : openVerifyTab({ files, parentRoute: route, askedIn }),
    );
  });
