import { CA_RETRY_DELAY, ONE_SECOND, VERDICT_MAX_AGE } from '../../constants/time';
import { causeInWords } from '../../shared/text/causeInWords';
import { isBinExtension, isSignatureExtension } from '../../shared/files/extensions';
import { isRecent } from '../../shared/isRecent';
import type { DocumentFileEntry, RowSignProps } from '../../types/documents';
import type { ErrorMsg } from '../../types/errors';
import type { FileFacts } from '../../types/fileInfo';
import { Batcher } from '../Batcher';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { routeFamily } from '../user/routes';
import { selectIsOpen } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import type { DocumentList } from './documentsState';
import { documentsActions } from './documentsSlice';
import { isSameDocument } from './isSameDocument';
import { onScreenFirst, rowsOnScreen } from './rowsOnScreen';
import {
  canBeChecked,
  isDocumentMissing,
  isUnanswered,
  isVerdictAwaited,
  signatureVerdict,
} from './signatureVerdict';
import { findingsOf } from './tab/files';
import { decryptedDocuments, pendingDocumentPaths } from './verify/decryptedDocuments';
import { allNodes } from './verify/reverseNode';

interface CheckOptions {
  /** The user first chooses the document that a detached signature belongs to. */
  readonly showDialog?: boolean;
  /** Waits for OCSP responses and CRLs that did not arrive in time for the last check. */
  readonly isPatient?: boolean;
  /** `checkSignatures` resolves only when all verdicts are final. */
  readonly isLastWord?: boolean;
  /** The user asked for the check: revocation data is requested again, even if it is known. */
  readonly isAsked?: boolean;
  /**
   * Automatic check: updates the row, but shows no errors. The only exception is a new document of which only a part is signed.
   */
  readonly isRepeated?: boolean;
  /** The contents of these files were extracted just now, so they are up to date and must not be removed. */
  readonly isJustOpened?: boolean;
  /** The caller needs a result for every file, even if a later check starts or the tab is closed. */
  readonly isActedOn?: boolean;
}

interface Check {
  readonly data: readonly RowSignProps[];
  readonly errorMsgs: readonly ErrorMsg[];
  readonly chosenDocument?: string;
  /** The signed document came out of an encrypted file. */
  readonly wasEncrypted?: boolean;
}

/** Result of a check, with the row that it belongs to. */
interface Finding extends Check {
  readonly fileId: string;
  readonly now: DocumentFileEntry;
}

/** Number of parallel checks. More would delay other requests of the window. */
const SIDE_BY_SIDE = 8;

/** Files to check again because a revocation service was unreachable, each with the id of its last check. */
const unanswered = new Map<string, symbol>();

/** Id of the latest unfinished check of each file in each tab. */
const underWay = new Map<string, symbol>();
const placeOf = (route: string, { path }: DocumentFileEntry): string => `${route}\n${path}`;

const failed = (errorMsgs: readonly ErrorMsg[]): Check => ({
  data: [{ verifyError: true, reason: errorMsgs[0] && causeInWords(errorMsgs[0]) }],
  errorMsgs,
});

const isPartlySigned = (signers: readonly RowSignProps[] = []): boolean =>
  signers.some(({ isPartial }) => isPartial);

/** Returns undefined if the user cancels the choice of a document. */
async function askAbout(
  file: DocumentFileEntry,
  { showDialog, isPatient, isAsked, isRepeated }: CheckOptions,
  decrypted: readonly string[],
): Promise<Check | undefined> {
  const { path: filepath, signProps, chosenDocument } = file;
  try {
    // Reuse the known document: a new search might find another file, and the verdict would be about that one.
    const document = chosenDocument ?? (signProps?.[0]?.isDetached ? signProps[0].originalFile : undefined);
    const request = {
      filepath,
      ...(showDialog && { showDialog }),
      ...(isPatient && { isPatient }),
      ...(isAsked && { isAsked }),
      ...(document !== undefined && !showDialog && { document }),
      ...(chosenDocument !== undefined && !showDialog && { isChosen: true }),
      ...(decrypted.length > 0 && { decrypted }),
      ...(isRepeated && { isTold: true }),
    };
    const { data, errorMsgs = [] } = await requestMain('getSignProps', request);
    if (data?.length) {
      const found = data[0]?.originalFile;
      return {
        ...{ data, errorMsgs },
        ...(showDialog && { chosenDocument: found }),
        ...(found !== undefined && decrypted.includes(found) && { wasEncrypted: true }),
      };
    }
    return showDialog && errorMsgs.length === 0 ? undefined : failed(errorMsgs);
  } catch (error) {
    return failed(error as readonly ErrorMsg[]);
  }
}

/**
 * Checks the signatures of listed files and updates their rows, until the tab is closed. Removes what was extracted from older
 * versions of these files. Skips detached signatures whose document is still being decrypted: they are checked afterwards.
 * Returns the checked files with their new verdicts.
 */
export const checkSignatures =
  (route: string, files: DocumentList, options: CheckOptions = {}): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    const own = Symbol(route);
    const { isLastWord, isActedOn = isLastWord } = options;
    const nodes = getState().documents.reverseNodes[route] ?? [];
    const documentOf = decryptedDocuments(nodes);
    const underDecryption = pendingDocumentPaths(nodes);
    const isAwaited = ({ id, extname, chosenDocument }: DocumentFileEntry): boolean =>
      !isActedOn &&
      !options.showDialog &&
      chosenDocument === undefined &&
      isSignatureExtension(extname) &&
      documentOf(id).places.some((place) => underDecryption.has(place));
    const wanted = files.filter((file) => canBeChecked(file) && !isAwaited(file));
    for (const file of wanted) {
      underWay.set(placeOf(route, file), own);
      unanswered.delete(placeOf(route, file));
    }
    if (!options.isJustOpened) void dispatch(removeOldContents(route, wanted));
    const checked = new Batcher<Finding>((checks) => {
      dispatch(documentsActions.noteChecked({ files: checks.map(({ now }) => now) }));
      dispatch(documentsActions.updateFilesInfo({ routeName: routeFamily(route), fullRoute: route, checks }));
      const errors = checks.flatMap(({ errorMsgs }) => errorMsgs);
      if (errors.length > 0) dispatch(notifyFailure(route, errors));
    });

    const found: DocumentFileEntry[] = [];
    const overtaken = new Set<DocumentFileEntry>();
    const queue = onScreenFirst(wanted, () => [
      getState().documents.selectedDocumentId[route] ?? '',
      ...rowsOnScreen(route),
    ]);
    const work = async (): Promise<void> => {
      for (const file of queue) {
        const place = placeOf(route, file);
        // Only the latest check of a file may update its row.
        const isShown = () => underWay.get(place) === own && selectIsOpen(getState(), route);
        const check =
          isActedOn || isShown() ? await askAbout(file, options, documentOf(file.id).documents) : undefined;
        if (check && (isActedOn || isShown())) {
          const now = { ...file, ...findingsOf(check) };
          found.push(now);
          // The row shows the verdict, so automatic checks report only a new document of which only a part is signed.
          const isNoticed = !options.isRepeated || (isPartlySigned(check.data) && !isSameDocument(file, now));
          const errorMsgs = isNoticed ? check.errorMsgs : [];
          if (isShown()) checked.add({ ...check, fileId: file.id, now, errorMsgs });
          else overtaken.add(now);
        }
        if (underWay.get(place) === own) underWay.delete(place);
      }
    };
    await Promise.all(Array.from({ length: SIDE_BY_SIDE }, work));
    checked.handOver();
    const isUnsettled = (file: DocumentFileEntry) =>
      file.signProps?.some(isVerdictAwaited) && (isLastWord || !overtaken.has(file));
    const unsettled = found.filter(isUnsettled);
    const settled = found.filter((file) => !isUnsettled(file));
    dispatch(askAgainLater(route, settled, own));
    if (unsettled.length === 0) return found;
    // The second check waits for the CAs. Until it has ended, the rows of these files say that they are being checked.
    const later = dispatch(checkSignatures(route, unsettled, { isPatient: true, isLastWord }));
    return isLastWord ? [...settled, ...(await later)] : found;
  };

const askAgainLater =
  (route: string, checked: DocumentList, own: symbol): AppThunk =>
  (dispatch, getState) => {
    const files = checked.filter(({ signProps }) => signProps?.some(isUnanswered));
    if (files.length === 0) return;
    for (const file of files) unanswered.set(placeOf(route, file), own);
    setTimeout(() => {
      // Skip files that have been checked again since.
      const left = files.filter((file) => unanswered.get(placeOf(route, file)) === own);
      for (const file of left) unanswered.delete(placeOf(route, file));
      if (left.length > 0 && selectIsOpen(getState(), route)) {
        void dispatch(checkSignatures(route, left, { isRepeated: true }));
      }
    }, CA_RETRY_DELAY);
  };

/**
 * Returns size and times of a file and of the document that it signs, as the last check read them. If that check failed or found
 * no signature, the file may have been incomplete, so returns those from the list. A missing document gets size -1, so that any
 * file found there later counts as changed.
 */
function factsAtCheck(file: DocumentFileEntry): readonly FileFacts[] {
  const { signProps, path, size, mtime, ctime, chosenDocument } = file;
  const row = signProps && ctime ? [{ path, size, mtime, ctime }] : [];
  if (!isDocumentMissing(signProps)) return signProps?.[0]?.checkedFiles ?? row;
  return [...row, { path: chosenDocument ?? path.replace(/\.[^./\\]*$/, ''), size: -1 }];
}

/**
 * Returns those of `files` that other programs have changed since their check. A signature also counts as changed if the document
 * that it signs has changed.
 */
async function changedOutside(
  files: DocumentList,
  isRoutine = false,
  factsOf = factsAtCheck,
): Promise<DocumentList> {
  const checked = files.flatMap((file) =>
    canBeChecked(file) ? factsOf(file).map((facts) => ({ file, facts })) : [],
  );
  if (checked.length === 0) return [];
  const question = { files: checked.map(({ facts }) => facts), ...(isRoutine && { isRoutine }) };
  const changed = new Set(await invokeBackend('findChangedFiles', question));
  return [...new Set(checked.filter(({ facts }) => changed.has(facts.path)).map(({ file }) => file))];
}

/** Removes contents that were extracted from changed files. Signatures whose document was among them are checked again. */
export const removeExtractedFiles =
  (fullRoute: string, fileId: readonly string[]): AppThunk =>
  (dispatch, getState) => {
    const list = () => getState().documents.uploadedForProcessFiles[fullRoute] ?? [];
    const before = list();
    dispatch(documentsActions.removeContents({ fullRoute, fileId }));
    const left = new Set(list().map(({ id }) => id));
    const gone = new Set(before.flatMap(({ path, id }) => (left.has(id) ? [] : path)));
    const orphans = list().filter(
      ({ signProps, chosenDocument }) =>
        chosenDocument === undefined && gone.has(signProps?.[0]?.originalFile ?? ''),
    );
    const unchecked = orphans.map((file) => ({ ...file, signProps: undefined }));
    if (unchecked.length > 0) void dispatch(checkSignatures(fullRoute, unchecked, { isRepeated: true }));
  };

/**
 * Removes contents extracted from older versions of files. Must start before a new check, which replaces the stored size and
 * times: after that, the files would seem unchanged.
 */
const removeOldContents =
  (fullRoute: string, files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const nodes = allNodes(getState().documents.reverseNodes[fullRoute] ?? []);
    const opened = new Set(nodes.filter(({ children }) => children.length > 0).map(({ id }) => id));
    const changed = await changedOutside(files.filter(({ id }) => opened.has(id))).catch(() => []);
    const fileId = changed.map(({ id }) => id);
    if (fileId.length > 0) dispatch(removeExtractedFiles(fullRoute, fileId));
  };

/** Whether the certificate stores have changed, or the signer's certificate has expired, since the check. */
const isOutdated = ({ certificate }: RootState, { signProps = [] }: DocumentFileEntry): boolean =>
  signProps.some(({ verifyingTime = Infinity, certs: [signer] = [] }) =>
    // Times in the future do not count: if the clock was set back, no check could be later, and the file would be checked again
    // and again.
    [certificate.storesChangedAt, +new Date(signer?.notAfter ?? 0)].some(
      (moment) => moment < Date.now() && verifyingTime < moment,
    ),
  );

/** Shows rows that still say "valid" as being checked, until their new verdict is known. */
const showAsChecked =
  (fullRoute: string, files: DocumentList): AppThunk =>
  (dispatch) => {
    const checks = files.flatMap((file) =>
      underWay.has(placeOf(fullRoute, file)) && signatureVerdict(file.signProps) === 'valid'
        ? { fileId: file.id, data: file.signProps!.map((signer) => ({ ...signer, isPreliminary: true })) }
        : [],
    );
    if (checks.length === 0) return;
    dispatch(documentsActions.updateFilesInfo({ routeName: routeFamily(fullRoute), fullRoute, checks }));
  };

/**
 * Whether a certificate has expired or the stores have changed since a check. Visible lists ask regularly, because nothing else
 * tells them that a certificate has expired. False while one of the files is being checked.
 */
export const isAnyOutdated =
  (route: string, files: DocumentList): AppThunk<boolean> =>
  (_, getState) =>
    !files.some((file) => underWay.has(placeOf(route, file))) &&
    files.some((file) => isOutdated(getState(), file));

/**
 * Checks files again if other programs have changed them since their last check. With `isRoutine`, also checks files whose
 * verdict may be out of date, because certificate stores have changed or a certificate has expired. Returns the checked files
 * with their new verdicts.
 */
export const checkChangedOutside =
  (
    route: string,
    files: DocumentList,
    { isJustOpened = false, isRoutine = false } = {},
  ): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    // Files with an outdated verdict get size -1. No file has that size, so they count as changed and are checked again. Files on
    // unreachable drives never count as changed, so they keep their verdict.
    const factsOf = (file: DocumentFileEntry): readonly FileFacts[] =>
      isRoutine && isOutdated(getState(), file) ? [{ path: file.path, size: -1 }] : factsAtCheck(file);
    // If the backend worker crashes, any file may have changed, so check all. Routine checks are repeated anyway.
    const stale = await changedOutside(files, isRoutine, factsOf).catch(() => (isRoutine ? [] : files));
    if (stale.length === 0) return [];
    // Delayed, because most checks take less than a second and the rows would flicker.
    const timer = setTimeout(() => dispatch(showAsChecked(route, stale)), ONE_SECOND);
    const options = { isRepeated: true, isJustOpened, isActedOn: !isRoutine };
    return dispatch(checkSignatures(route, stale, options)).finally(() => clearTimeout(timer));
  };

/**
 * Checks the selected file if it has no verdict, or one that is hours old or not final. If the document of a signature was
 * missing, searches for it each time the file is selected. Skips XML files, which are checked when they are added.
 */
export const checkWhenNeeded =
  (route: string, file: DocumentFileEntry, isJustShown: boolean): AppThunk =>
  (dispatch, getState) => {
    const { extname, signProps } = file;
    if (!isSignatureExtension(extname) && !isBinExtension(extname)) return;
    if (underWay.has(placeOf(route, file))) return;
    const checkedAt = signProps?.[0]?.verifyingTime ?? Date.now();
    const isStale = !isRecent(checkedAt, VERDICT_MAX_AGE) || isOutdated(getState(), file);
    const isMissing = isJustShown && isDocumentMissing(signProps);
    const isPatient = signProps?.some(isVerdictAwaited);
    if (signProps && !isStale && !isMissing && !isPatient) return;
    void dispatch(checkSignatures(route, [file], { isRepeated: isMissing, isPatient }));
  };
