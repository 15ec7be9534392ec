import { timestampOf } from '../../shared/timestampOf';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { listed } from './archive';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';

const ROUTE = '/documents';

/** Reads anew which files have come with letters. After a failure the list stays as it was. */
export const reloadAttachedDocuments = (): AppThunk<Promise<void>> => async (dispatch) => {
  dispatch(documentsActions.setDocumentsLoading(true));
  try {
    const attachments = await invokeBackend('getMailAttachmentsList');
    const files = attachments.map((file) => ({
      ...file,
      // The store names folders as they lie in that of all attachments.
      dirname: file.path.slice(0, -file.id.length) + file.dirname,
      Subject: file.sourceMessageInfo.subject ?? '',
    }));
    dispatch(documentsActions.saveAttachedDocuments(listed(files)));
  } catch (error) {
    dispatch(tellFailure(ROUTE, error));
  } finally {
    dispatch(documentsActions.setDocumentsLoading(false));
  }
};

const fileOf = ({ path, signProps }: DocumentList[number]): string => signProps?.[0]?.originalFile ?? path;

/** Leaves out attachments whose files have gone. `failures`, for `tellFailure`, say which. */
export async function checkAttachmentsAvailability(
  files: DocumentList,
): Promise<{ readonly found: DocumentList; readonly failures?: unknown }> {
  const attachments = files.filter(({ sourceMessageInfo }) => sourceMessageInfo);
  if (attachments.length === 0) return { found: files };
  try {
    const missing = new Set(await invokeBackend('findMissingAttachments', attachments.map(fileOf)));
    if (missing.size === 0) return { found: files };
    const failures = [...missing].map((path) => ({
      title: 'Файл не найден',
      text: `не найден файл вложения ${path}`,
      service: 'Документы|Почта',
      operation: '',
      timestamp: timestampOf(),
    }));
    return { found: files.filter((file) => !missing.has(fileOf(file))), failures };
  } catch (failures) {
    return { found: [], failures };
  }
}
