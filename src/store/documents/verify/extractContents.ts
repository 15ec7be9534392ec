import { causeInWords } from '../../../shared/text/causeInWords';
import {
  isAnySignExtension,
  isFileArchived,
  isFileEncrypted,
  isSignatureExtension,
} from '../../../shared/files/extensions';
import { factsDiffer } from '../../../shared/files/factsDiffer';
import { uuidv4 } from '../../../shared/uuidv4';
import { tabFolder } from '../../../shared/tabFolder';
import type { DocumentFileEntry } from '../../../types/documents';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type { ResultFileInfo } from '../../../types/processing';
import { Batcher } from '../../Batcher';
import { listenToMessage } from '../../requests/listenToMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk, RootState } from '../../state';
import { routeFamily, tabKey } from '../../user/routes';
import { selectIsOpen } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { withPathAsId } from '../archive';
import { checkChangedOutside, checkSignatures, removeExtractedFiles } from '../checkSignatures';
import { documentsActions } from '../documentsSlice';
import type { DocumentList } from '../documentsState';
import { refreshFileFacts } from '../refreshFileFacts';
import { decryptedDocuments, expectedDocumentPaths } from './decryptedDocuments';
import { canExpandReverseNode } from './nodeStatus';
import { allNodes, type ReverseNode } from './reverseNode';
import type { StepEnd, StepMarks } from './tree';

/** Returns the field that stores the progress of extraction for this type of file. */
function stepOf({ extname }: DocumentFileEntry): keyof StepMarks {
  if (isFileEncrypted(extname)) return 'encryptStatus';
  return isFileArchived(extname) ? 'unzipStatus' : 'removeSign';
}

/**
 * Whether the file is of a type without signatures, such as an encrypted file or an archive. Only size and times tell whether
 * such a file has changed.
 */
const isClosed = ({ extname }: DocumentFileEntry): boolean => !isAnySignExtension(extname);

const selectFiles = ({ documents }: RootState, fullRoute: string, ids: ReadonlySet<string>): DocumentList =>
  (documents.uploadedForProcessFiles[fullRoute] ?? []).filter(({ id }) => ids.has(id));

/** Whether the file has contents that are neither extracted nor being extracted. */
const isReady = (node: ReverseNode): boolean =>
  canExpandReverseNode(node) && !node.blockProcess && node.children.length === 0;

/**
 * Extracts signed, encrypted and archived files, one level deep. Adds the results to the tab's list and, below their source, to
 * its tree.
 */
export const extractContents =
  (fullRoute: string, files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const asked = new Set(files.map(({ id }) => id));
    const fileId = allNodes(getState().documents.reverseNodes[fullRoute] ?? []).flatMap((node) =>
      asked.has(node.id) && isReady(node) ? node.id : [],
    );
    if (fileId.length === 0) return;
    dispatch(removeExtractedFiles(fullRoute, fileId));
    const wanted = selectFiles(getState(), fullRoute, new Set(fileId));
    const archives = wanted.filter(({ extname }) => isFileArchived(extname));
    const others = wanted.filter(({ extname }) => !isFileArchived(extname));
    await Promise.all([
      dispatch(runSteps(fullRoute, archives, true)),
      dispatch(runSteps(fullRoute, others, false)),
    ]);
    // A file may have been changed after its last check, so its verdict, size and times may not fit the extracted contents.
    await Promise.all([
      dispatch(checkChangedOutside(fullRoute, wanted, { isJustOpened: true })),
      dispatch(refreshFileFacts(fullRoute, wanted.filter(isClosed))),
    ]);
  };

/** Checks signatures whose document may be in one of the `encrypted` files, now that these are decrypted or have failed. */
const checkSignaturesOf =
  (fullRoute: string, encrypted: readonly string[], checked: DocumentList): AppThunk =>
  (dispatch, getState) => {
    const places = expectedDocumentPaths(encrypted);
    if (places.size === 0) return;
    const { uploadedForProcessFiles, reverseNodes } = getState().documents;
    const documentOf = decryptedDocuments(reverseNodes[fullRoute] ?? []);
    const known = new Set(checked.map(({ id }) => id));
    const signatures = (uploadedForProcessFiles[fullRoute] ?? []).filter(
      ({ id, extname, signProps }) =>
        !known.has(id) &&
        isSignatureExtension(extname) &&
        signProps?.[0]?.isDetached !== false &&
        documentOf(id).places.some((place) => places.has(place)),
    );
    // The document of these detached signatures may be in a file that was just decrypted. `signProps` names the document of the
    // last check, perhaps from an older version of that file. Without `signProps`, `checkSignatures` searches for the document
    // again.
    const unchecked = signatures.map((file) => ({ ...file, signProps: undefined }));
    if (unchecked.length > 0) void dispatch(checkSignatures(fullRoute, unchecked, { isRepeated: true }));
  };

const runSteps =
  (fullRoute: string, files: DocumentList, unzipNeeded: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (files.length === 0) return;
    dispatch(
      documentsActions.blockReverseFile({ fullRoute, nodeId: files.map(({ id }) => id), block: true }),
    );
    for (const step of new Set(files.map(stepOf))) {
      const fileId = files.filter((file) => stepOf(file) === step).map(({ id }) => id);
      dispatch(documentsActions.changeReverseFileInfo({ fullRoute, fileId, [step]: false }));
    }
    const tell = (errorMsgs: readonly ErrorMsg[]): void => {
      if (errorMsgs.length > 0 && selectIsOpen(getState(), fullRoute)) {
        dispatch(notifyFailure(fullRoute, errorMsgs));
      }
    };
    const ended = new Batcher<{ readonly end: StepEnd; readonly errorMsgs: readonly ErrorMsg[] }>((all) => {
      const ends = all.map(({ end }) => end);
      dispatch(documentsActions.endReverseSteps({ fullRoute, ends }));
      tell(all.flatMap(({ errorMsgs }) => errorMsgs));
      const inside = ends.flatMap(({ files: found }) => found);
      void dispatch(checkSignatures(fullRoute, inside));
      const fileIds = ends.map(({ fileId }) => fileId);
      dispatch(checkSignaturesOf(fullRoute, fileIds, inside));
    });
    const end = (file: DocumentFileEntry, inside: DocumentList, [failure]: readonly ErrorMsg[]): StepEnd => ({
      fileId: file.id,
      files: inside,
      [stepOf(file)]: true,
      error: failure !== undefined,
      reason: failure && causeInWords(failure),
    });

    const tmpDirName = tabFolder({ route: routeFamily(fullRoute), index: tabKey(fullRoute) }) ?? '';
    const requests = files.map(({ path }) => ({ filePath: path, callbackChannel: uuidv4(), tmpDirName }));
    const waiting = new Set(files);
    const heard = files.map((file, place) =>
      listenToMessage(
        `reverseProcessFile::${requests[place]!.callbackChannel}`,
        ({ data, errorMsgs = [] }: ServiceResult<ResultFileInfo[]>) => {
          waiting.delete(file);
          const wasEncrypted = file.wasEncrypted || isFileEncrypted(file.extname);
          const inside = withPathAsId(data)
            .filter(({ path }) => path !== file.path)
            .map((one) => (wasEncrypted ? { ...one, wasEncrypted } : one));
          ended.add({ end: end(file, inside, errorMsgs), errorMsgs });
        },
      ),
    );
    const reason = await invokeBackend('reverseProcessFile', { files: requests, unzipNeeded }).then(
      () => [],
      (errorMsgs: readonly ErrorMsg[]) => errorMsgs,
    );
    heard.forEach((stopHearing) => stopHearing());
    // These files got no response, because the backend worker has crashed.
    for (const file of waiting)
      ended.add({ end: end(file, [], reason.length > 0 ? reason : [{}]), errorMsgs: [] });
    ended.handOver();
    tell(reason);
  };

/** Adds files to a verifying tab. Checks their signatures and, unless `staysClosed` is set, decrypts or unpacks them. */
export const addFileToReverseTab =
  (fullRoute: string, files: DocumentList, { staysClosed = false } = {}): AppThunk =>
  (dispatch, getState) => {
    // If the tab was closed while a slow drive was read, files decrypted for it would stay on the disk.
    if (!selectIsOpen(getState(), fullRoute)) return;
    // A file that is already listed may have changed. Then what was extracted from it is out of date.
    const added = new Map(files.map((file) => [file.path, file]));
    const replaced = (getState().documents.uploadedForProcessFiles[fullRoute] ?? []).filter((file) =>
      factsDiffer(file, added.get(file.path) ?? file, ['size', 'ctime']),
    );
    if (replaced.length > 0) {
      dispatch(
        removeExtractedFiles(
          fullRoute,
          replaced.map(({ id }) => id),
        ),
      );
      dispatch(
        documentsActions.updateFileFacts({ fullRoute, now: replaced.map(({ path }) => added.get(path)!) }),
      );
    }
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute, data: files }));
    dispatch(documentsActions.changeReverseDocs({ fullRoute, files }));
    // Must come first, so that `checkSignatures` skips signatures whose document is being decrypted.
    if (!staysClosed) void dispatch(extractContents(fullRoute, files.filter(isClosed)));
    void dispatch(checkSignatures(fullRoute, files));
  };
