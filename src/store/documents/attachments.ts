import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { DocumentFileEntry } from '../../types/documents';
import { writeCopies } from '../mail/letters/writeCopies';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { selectCurrentRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { withPathAsId } from './archive';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { openSignTab, openVerifyTab } from './openTabs';

const ROUTE = '/documents';

/** Hash of the listed attachments. The backend worker sends the list, with tens of thousands of rows, only if it has changed. */
let listedMark: string | undefined;

/** Reloads the list of attachments. If that fails, the old list stays. */
export const reloadAttachedDocuments = (): AppThunk<Promise<void>> => async (dispatch) => {
  dispatch(documentsActions.setDocumentsLoading(true));
  try {
    const { data, mark } = await invokeBackend('getMailAttachmentsList', { known: listedMark });
    if (!data) return;
    const files = data.map((file) => ({
      ...file,
      // The path of a deleted attachment may be reused. The letter's id keeps ticks and verdicts from passing to the new file.
      id: `${file.previewId}/${file.id}`,
      // Here `dirname` is relative to the attachments folder, but rows need the full path.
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

/**
 * Leaves out attachments whose files are missing, or all files if the check itself fails. `failures` has the reasons, for
 * `notifyFailure`.
 */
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
 * Replaces attachments by copies, for use in tabs and letters: a stored file is deleted with its letter, and changes to it would
 * be lost. Other files are returned unchanged.
 */
export const replaceAttachmentsByCopies =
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
    const copies = withPathAsId(await writeCopies(chosen, [...all.values()]));
    const copyOf = new Map(
      attachments.map(({ id, wasEncrypted, sourceMessageInfo }, index) => [
        id,
        { ...copies[index]!, ...(wasEncrypted && { wasEncrypted }), sourceMessageInfo },
      ]),
    );
    return files.map((file) => copyOf.get(file.id) ?? file);
  };

/** Opens files chosen on the documents screen in a tab that signs or verifies them. */
export const openChosenFiles = (
  route: string,
  chosen: DocumentList,
  how: 'sign' | 'verify',
  parentRoute?: string,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const { found, failures } = await checkAttachmentsAvailability(chosen);
    dispatch(notifyFailure(route, failures));
    // A signature cannot be verified if its document is among the missing files.
    if (how === 'verify' && failures !== undefined) return;
    const files = await dispatch(replaceAttachmentsByCopies(found));
    dispatch((how === 'sign' ? openSignTab : openVerifyTab)({ files, parentRoute, askedIn }));
  });
