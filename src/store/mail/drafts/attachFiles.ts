import { SECTION } from '../../../constants/sections';
import type { ServiceResult } from '../../../types/errors';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { DocumentList } from '../../documents/documentsState';
import type { AppThunk } from '../../state';
import { notifySuccess } from '../../user/notifySuccess';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE } from '../messagesState';

type Found = ServiceResult<DocumentList>;

/** One selection of files that is still being read, which can take long on a network drive. */
interface Reading {
  /** Resolves to false if some of the files could not be read. */
  readonly isWhole: Promise<boolean>;
  readonly giveUp: () => void;
}
const readings = new Map<string, readonly Reading[]>();

const change =
  (index: string, next: readonly Reading[]): AppThunk =>
  (dispatch) => {
    if (next.length > 0) readings.set(index, next);
    else readings.delete(index);
    dispatch(messagesActions.countFilesToCome({ index, count: next.length }));
  };

/** Attaches files to a letter. A file that has changed since it was attached replaces its old version, with a notice. */
export const addToLetter =
  (index: string, route: string, data: readonly AttachedFile[]): AppThunk =>
  (dispatch, getState) => {
    const attached = () => getState().messages.attachedFiles[index] ?? [];
    const before = attached();
    dispatch(messagesActions.saveAttachedFiles({ index, data }));
    const now = new Set(attached());
    if (before.some((file) => !now.has(file))) {
      const title = 'Файл изменился, прикреплён такой, как сейчас';
      dispatch(notifySuccess(route, { title, operation: 'Прикрепление файлов' }));
    }
  };

/** Attaches the files that `find` returns, as soon as they are read. */
export const attachFiles =
  (index: string, route: string, find: () => Promise<Found>): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    let giveUp!: () => void;
    const givenUp = new Promise<Found>((resolve) => (giveUp = () => resolve({})));
    const attach: AppThunk<Promise<boolean>> = async () => {
      const { data = [], errorMsgs = [] } = await Promise.race([givenUp, find()]);
      const isOpen = getState().user.userTabs.some((tab) => tab.route === route);
      dispatch(notifyFailure(isOpen ? route : MAIL_ROUTE, errorMsgs));
      if (isOpen) dispatch(addToLetter(index, route, data));
      else if (data.length > 0) dispatch(tellTooLate(data));
      return errorMsgs.length === 0;
    };
    const isWhole = dispatch(withFailureNotice(route, attach)).then(Boolean);
    const reading = { isWhole, giveUp };
    dispatch(change(index, [...(readings.get(index) ?? []), reading]));
    await isWhole;
    dispatch(change(index, readings.get(index)?.filter((one) => one !== reading) ?? []));
  };

const tellTooLate = (files: DocumentList) => {
  const title = `Не прикреплены к письму: ${files.map(({ name }) => name).join(', ')}`;
  const text = 'Вкладка письма была закрыта раньше, чем они были прочитаны.';
  return notifyFailure(MAIL_ROUTE, [{ title, text, service: SECTION.mail, timestamp: timestampOf() }]);
};

/** Stops waiting for files that are still being read; they are not attached. */
export const giveUpFiles = (index: string): void => readings.get(index)?.forEach(({ giveUp }) => giveUp());

/** Waits until all chosen files are attached. Returns false if some could not be read; the tab of the letter shows the reason. */
export async function hasAllFiles(index: string): Promise<boolean> {
  let isWhole = true;
  for (let list = readings.get(index); list; list = readings.get(index)) {
    const all = await Promise.all(list.map((reading) => reading.isWhole));
    isWhole &&= all.every(Boolean);
  }
  return isWhole;
}
