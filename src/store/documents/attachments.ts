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
  try {
    const attachments = await invokeBackend('getMailAttachmentsList');
    const withSubject = attachments.map((file) => ({
      ...file,
      Subject: file.sourceMessageInfo.subject ?? '',
    }));
    dispatch(documentsActions.saveAttachedDocuments(listed(withSubject)));
  } catch (error) {
    dispatch(tellFailure(ROUTE, error));
  }
};

/** Gives the attachments whose files are at hand, and tells under `route` which ones are not. */
export const findAttachments =
  (route: string, files: DocumentList): AppThunk<Promise<DocumentList>> =>
  async (dispatch) => {
    const fileOf = ({ path, signProps }: DocumentList[number]): string =>
      signProps?.[0]?.originalFile ?? path;
    try {
      const missing = new Set(await invokeBackend('findMissingAttachments', files.map(fileOf)));
      const errorMsgs = [...missing].map((path) => ({
        title: 'Файл не найден',
        text: `не найден файл вложения ${path}`,
        service: 'Документы|Почта',
        operation: '',
        timestamp: timestampOf(),
      }));
      dispatch(tellFailure(route, errorMsgs));
      return files.filter((file) => !missing.has(fileOf(file)));
    } catch (error) {
      dispatch(tellFailure(route, error));
      return [];
    }
  };
