import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import { flushEditor, releaseEditor } from '../../richText/openEditors';
import type { AppThunk, RootState } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { userActions } from '../../user/userSlice';
import { applySyncChanges } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE, type MessageDraft } from '../messagesState';
import { attachmentsFor } from './inlineImages';

interface Written {
  readonly draft: MessageDraft;
  readonly files: readonly AttachedFile[];
}

/** What the store has of each letter being written, or what the letter began with. */
const kept = new Map<string, string>();
/** The last save of each. They go one after another: a later one has to know the row of the one before. */
const saving = new Map<string, Promise<unknown>>();

const written = ({ messages }: RootState, index: string): Written | undefined => {
  const draft = messages.messageDrafts[index];
  return draft && { draft, files: messages.attachedFiles[index] ?? [] };
};

/** Tells whether anything was changed that is worth keeping. */
const fingerprint = ({ draft: { message }, files }: Written): string => {
  const { To, Cc, Bcc, Subject, content, profileId } = message;
  return JSON.stringify([
    To,
    Cc,
    Bcc,
    Subject,
    content,
    profileId,
    files.map(({ name, size }) => [name, size]),
  ]);
};

/** To be called when a letter is shown to be written: as it is then, it needs no saving. */
export const rememberDraft =
  (index: string): AppThunk =>
  (_dispatch, getState) => {
    const now = written(getState(), index);
    if (now && !kept.has(index)) kept.set(index, fingerprint(now));
  };

/** Letters that have gone out: closing their tabs keeps no draft. */
const sent = new Set<string>();
export const markSent = (index: string): void => void sent.add(index);

function forget(index: string): void {
  kept.delete(index);
  saving.delete(index);
  sent.delete(index);
  releaseEditor(index);
}

/** Once no save of the letter is under way. */
export const savesOf = (index: string): Promise<unknown> => saving.get(index) ?? Promise.resolve();

const keep =
  (index: string, now: Written): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const print = fingerprint(now);
    // Saved meanwhile, the letter has a row that its next version takes the place of.
    const { id, Folder_ID, Message_ID } = written(getState(), index)?.draft.message ?? now.draft.message;
    const message = { ...now.draft.message, id, Folder_ID, Message_ID };
    const content = message.content ?? '';
    const attaches = await attachmentsFor(now.files, { content, msgId: id || undefined });
    const { data, errorMsgs } = await invokeBackend('saveMessageDraft', {
      message,
      attaches,
      sign: false,
      encrypted: false,
      isDraft: true,
    });
    if (!data?.status) throw errorMsgs;
    kept.set(index, print);
    const { messageId, msgId, profileChanges } = data;
    const folderId = profileChanges?.folderChanges.at(-1)?.folderId;
    dispatch(messagesActions.saveMessageId({ index, messageId, id: msgId, folderId }));
    dispatch(applySyncChanges([data]));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
    if (errorMsgs?.length) dispatch(tellFailure(MAIL_ROUTE, errorMsgs));
  };

/** Keeps a letter among the drafts when it has changed. Rejects when that fails: then nothing may forget it. */
export const saveDraft =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    flushEditor(index);
    const now = written(getState(), index);
    if (!now || sent.has(index) || kept.get(index) === fingerprint(now)) return;
    const turn = savesOf(index).then(() => dispatch(keep(index, now)));
    saving.set(
      index,
      turn.catch(() => {}),
    );
    await turn;
  };

/** Another tab is shown: what was written is safe from now on, or the reason is told in its tab. */
export const saveDraftOnLeaving =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      await dispatch(saveDraft(index));
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
  };

/** The program ends and waits a little for the answer. */
export const keepAllDrafts = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  const drafts = Object.keys(getState().messages.messageDrafts);
  await Promise.allSettled(drafts.map((index) => dispatch(saveDraft(index))));
  await requestMain('pageIsDone');
};

/** The tab has been closed. A letter that could not be kept comes back with the reason. */
export const closeDraft =
  (index: string, route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    flushEditor(index);
    const now = written(getState(), index);
    const sign = getState().messages.choosedSign[index];
    try {
      if (!sent.has(index)) await dispatch(saveDraft(index));
      forget(index);
    } catch (error) {
      if (now) {
        dispatch(messagesActions.saveMessageDraft({ index, draft: now.draft }));
        dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex: 'all' }));
        dispatch(messagesActions.saveAttachedFiles({ index, data: now.files }));
        if (sign) dispatch(messagesActions.changeChoosedSign({ index, params: sign }));
        dispatch(userActions.createNewTab({ route, label: 'Черновик', parentRoute: MAIL_ROUTE }));
      }
      dispatch(tellFailure(route, error));
    }
  };
