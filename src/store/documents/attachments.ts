import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { DocumentFileEntry } from '../../types/documents';
import { writeCopies } from '../mail/letters/writeCopies';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { selectCurrentRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { listed } from './archive';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { openSignTab, openVerifyTab } from './openTabs';

const ROUTE = '/documents';

/** Stands for the attachments as they are listed: tens of thousands come again only when something has changed. */
let listedMark: string | undefined;

/** Reads anew which files have come with letters. After a failure the list stays as it was. */
export const reloadAttachedDocuments = (): AppThunk<Promise<void>> => async (dispatch) => {
  dispatch(documentsActions.setDocumentsLoading(true));
  try {
    const { data, mark } = await invokeBackend('getMailAttachmentsList', { known: listedMark });
    if (!data) return;
    const files = data.map((file) => ({
      ...file,
      // When a letter has gone, the file of another one may get the path: neither ticks nor verdicts go over to it.
      id: `${file.previewId}/${file.id}`,
      // The store names folders as they lie in that of all attachments.
      dirname: file.path.slice(0, -file.id.length) + file.dirname,
      Subject: file.sourceMessageInfo.subject ?? '',
    }));
    dispatch(documentsActions.saveAttachedDocuments(files));
    listedMark = mark;
  } catch (error) {
    dispatch(notifyFailure(ROUTE, error));
  } finally {
    dispatch(documentsActions.setDocumentsLoading(false));
  }
};

type StoredFile = DocumentFileEntry & Required<Pick<DocumentFileEntry, 'attachmentId' | 'previewId'>>;

const isStored = (file: DocumentFileEntry): file is StoredFile => file.attachmentId !== undefined;

const wantedOf = ({ path, signProps }: DocumentFileEntry): string => signProps?.[0]?.originalFile ?? path;

/** Leaves out attachments whose files have gone. `failures`, for `notifyFailure`, say which. */
export async function checkAttachmentsAvailability(
  files: DocumentList,
): Promise<{ readonly found: DocumentList; readonly failures?: unknown }> {
  const attachments = files.filter(isStored);
  if (attachments.length === 0) return { found: files };
  try {
    const question = attachments.map((file) => ({
      path: file.path,
      previewId: file.previewId,
      wanted: wantedOf(file),
    }));
    const missing = new Set(await invokeBackend('findMissingAttachments', question));
    if (missing.size === 0) return { found: files };
    const isMissing = (file: DocumentFileEntry): boolean => isStored(file) && missing.has(file.path);
    const failures = files.filter(isMissing).map((file) => ({
      title: 'Файл не найден',
      text: `не найден файл вложения ${wantedOf(file)}`,
      service: SECTION.documentsAndMail,
      operation: '',
      timestamp: timestampOf(),
    }));
    return { found: files.filter((file) => !isMissing(file)), failures };
  } catch (failures) {
    return { found: [], failures };
  }
}

const asAttachment = ({ attachmentId: id, previewId, name: filename, size }: StoredFile) => ({
  ...{ id, previewId, filename, size },
});

/**
 * Copies of attachments in place of these, for tabs and letters: a stored file goes with its letter, and what is deleted or written
 * into it is lost there. Other files stay what they are.
 */
export const ownCopies =
  (files: DocumentList): AppThunk<Promise<DocumentList>> =>
  async (_, getState) => {
    const attachments = files.filter(isStored);
    if (attachments.length === 0) return files;
    const all = new Map(
      [...getState().documents.attachedDocuments.filter(isStored), ...attachments].map((file) => [
        file.id,
        asAttachment(file),
      ]),
    );
    const chosen = attachments.map(({ id }) => all.get(id)!);
    const copies = listed(await writeCopies(chosen, [...all.values()]));
    const copyOf = new Map(
      attachments.map(({ id, wasEncrypted, sourceMessageInfo }, index) => [
        id,
        { ...copies[index]!, ...(wasEncrypted && { wasEncrypted }), sourceMessageInfo },
      ]),
    );
    return files.map((file) => copyOf.get(file.id) ?? file);
  };

/** Opens what is chosen on the documents screen in a tab that signs or verifies it. */
export const openChosen = (
  route: string,
  chosen: DocumentList,
  how: 'sign' | 'verify',
  parentRoute?: string,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const { found, failures } = await checkAttachmentsAvailability(chosen);
    dispatch(notifyFailure(route, failures));
    // A signature may need the others to be checked.
    if (how === 'verify' && failures !== undefined) return;
    const files = await dispatch(ownCopies(found));
    dispatch((how === 'sign' ? openSignTab : openVerifyTab)({ files, parentRoute, askedIn }));
  });
