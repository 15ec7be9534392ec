import { ASK_AGAIN_AFTER, ONE_SECOND, VERDICTS_HOLD } from '../../constants/time';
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
import { decryptedDocuments, placesUnderWay } from './verify/decryptedDocuments';
import { allNodes } from './verify/reverseNode';

interface CheckOptions {
  /** The user first chooses the document that a detached signature belongs to. */
  readonly showDialog?: boolean;
  /** Waits for the authorities that have not answered the last check in time. */
  readonly isPatient?: boolean;
  /** The answer waits for these authorities, too. */
  readonly isLastWord?: boolean;
  /** The user himself wants to know: the authorities are asked again, whatever they have said. */
  readonly isAsked?: boolean;
  /** The program checks by itself: only the row changes, and failures are not reported. */
  readonly isRepeated?: boolean;
  /** What was taken out of the files is as new as they are. */
  readonly isJustOpened?: boolean;
  /** Something is done with the files by the answer: all of them get one, whatever else begins meanwhile. */
  readonly isActedOn?: boolean;
}

interface Check {
  readonly data: readonly RowSignProps[];
  readonly errorMsgs: readonly ErrorMsg[];
  readonly chosenDocument?: string;
  /** The document of the signature is known to be secret. */
  readonly wasEncrypted?: boolean;
}

/** An answer for the row that it belongs to. */
interface Finding extends Check {
  readonly fileId: string;
  readonly now: DocumentFileEntry;
}

/** More would keep other requests of the window waiting. */
const SIDE_BY_SIDE = 8;

/** The last check of files whose verdicts wait for an authority that was out of reach. */
const unanswered = new Map<string, symbol>();

/** The last check of each file in each tab that has no answer yet. */
const underWay = new Map<string, symbol>();
const placeOf = (route: string, { path }: DocumentFileEntry): string => `${route}\n${path}`;

const failed = (errorMsgs: readonly ErrorMsg[]): Check => ({
  data: [{ verifyError: true, reason: errorMsgs[0] && causeInWords(errorMsgs[0]) }],
  errorMsgs,
});

const isPartlySigned = (signers: readonly RowSignProps[] = []): boolean =>
  signers.some(({ isPartial }) => isPartial);

/** Nothing when the user has cancelled the choice of a document. */
async function askAbout(
  file: DocumentFileEntry,
  { showDialog, isPatient, isAsked, isRepeated }: CheckOptions,
  decrypted: readonly string[],
): Promise<Check | undefined> {
  const { path: filepath, signProps, chosenDocument } = file;
  try {
    // Looked for anew, it could be another one, and the verdict would move there.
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
 * Has the signatures of listed files checked, and puts what comes out onto their rows. Nothing happens to files that hold
 * none, and a choice that was cancelled changes nothing. What was taken out of files that have changed since goes. Ends early
 * when the tab is closed. A signature whose document may be in a file that is being decrypted is left to the check after that. Gives the
 * files that were checked, with what is known of them now.
 */
export const checkSignatures =
  (route: string, files: DocumentList, options: CheckOptions = {}): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    const own = Symbol(route);
    const { isLastWord, isActedOn = isLastWord } = options;
    const nodes = getState().documents.reverseNodes[route] ?? [];
    const documentOf = decryptedDocuments(nodes);
    const underDecryption = placesUnderWay(nodes);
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
        // A later check knows better what the row is to show.
        const isShown = () => underWay.get(place) === own && selectIsOpen(getState(), route);
        const check =
          isActedOn || isShown() ? await askAbout(file, options, documentOf(file.id).documents) : undefined;
        if (check && (isActedOn || isShown())) {
          const now = { ...file, ...findingsOf(check) };
          found.push(now);
          // The row and the panel show the verdict; only a new document with unsigned parts is worth a notice.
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
    // Files without a final verdict are shown as being checked until the patient check has ended.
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
      // Files whose mark is another one have been checked since.
      const left = files.filter((file) => unanswered.get(placeOf(route, file)) === own);
      for (const file of left) unanswered.delete(placeOf(route, file));
      if (left.length > 0 && selectIsOpen(getState(), route)) {
        void dispatch(checkSignatures(route, left, { isRepeated: true }));
      }
    }, ASK_AGAIN_AFTER);
  };

/**
 * What a check has read. When it has failed, or found no signature, it notes nothing: the file may not have been there as a whole. In the
 * place of a document that was missing, any file is a new one.
 */
function factsAtCheck(file: DocumentFileEntry): readonly FileFacts[] {
  const { signProps, path, size, mtime, ctime, chosenDocument } = file;
  const row = signProps && ctime ? [{ path, size, mtime, ctime }] : [];
  if (!isDocumentMissing(signProps)) return signProps?.[0]?.checkedFiles ?? row;
  return [...row, { path: chosenDocument ?? path.replace(/\.[^./\\]*$/, ''), size: -1 }];
}

/** Those that other programs have changed since their check: the signature's file, or the document that it signs. */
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

/**
 * Takes away what came out of files that have changed since. Signatures that had their document there are checked anew: they say nothing
 * of what is in these files now.
 */
export const removeContents =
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

/** The next check would take them for unchanged. */
const removeOldContents =
  (fullRoute: string, files: DocumentList): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const nodes = allNodes(getState().documents.reverseNodes[fullRoute] ?? []);
    const opened = new Set(nodes.filter(({ children }) => children.length > 0).map(({ id }) => id));
    const changed = await changedOutside(files.filter(({ id }) => opened.has(id))).catch(() => []);
    const fileId = changed.map(({ id }) => id);
    if (fileId.length > 0) dispatch(removeContents(fullRoute, fileId));
  };

/** Its verdict is from before an authority was trusted, a revocation list was imported, or its certificate expired. */
const isOutdated = ({ certificate }: RootState, { signProps = [] }: DocumentFileEntry): boolean =>
  signProps.some(({ verifyingTime = Infinity, certs: [signer] = [] }) =>
    // The computer's clock may have been set back: no check could ever be later then.
    [certificate.storesChangedAt, +new Date(signer?.notAfter ?? 0)].some(
      (moment) => moment < Date.now() && verifyingTime < moment,
    ),
  );

/** Of these, rows without an answer yet that go on saying "valid": nobody knows whether that still holds. */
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

/** Nothing else tells a list that stays in view that a certificate has expired. Checks that are under way come to their end first. */
export const isAnyOutdated =
  (route: string, files: DocumentList): AppThunk<boolean> =>
  (_, getState) =>
    !files.some((file) => underWay.has(placeOf(route, file))) &&
    files.some((file) => isOutdated(getState(), file));

/**
 * Checks again what other programs have changed since its check, as a routine also what other certificates may tell of by now.
 * Gives these files with what is known of them now.
 */
export const checkChangedOutside =
  (
    route: string,
    files: DocumentList,
    { isJustOpened = false, isRoutine = false } = {},
  ): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    // What cannot be reached keeps its verdict until it is back: whatever is there then differs from an impossible size.
    const factsOf = (file: DocumentFileEntry): readonly FileFacts[] =>
      isRoutine && isOutdated(getState(), file) ? [{ path: file.path, size: -1 }] : factsAtCheck(file);
    // When the worker ends in the middle of the question, nobody knows that they are unchanged.
    const stale = await changedOutside(files, isRoutine, factsOf).catch(() => (isRoutine ? [] : files));
    if (stale.length === 0) return [];
    // A few files are checked before anybody could read that they are.
    const timer = setTimeout(() => dispatch(showAsChecked(route, stale)), ONE_SECOND);
    const options = { isRepeated: true, isJustOpened, isActedOn: !isRoutine };
    return dispatch(checkSignatures(route, stale, options)).finally(() => clearTimeout(timer));
  };

/**
 * Checks the file that is shown when nobody has yet, or when the last check is hours old or left something open. Whoever comes to it again may
 * have brought back its missing document meanwhile. XML files are checked only where they are added.
 */
export const checkWhenNeeded =
  (route: string, file: DocumentFileEntry, isJustShown: boolean): AppThunk =>
  (dispatch, getState) => {
    const { extname, signProps } = file;
    if (!isSignatureExtension(extname) && !isBinExtension(extname)) return;
    if (underWay.has(placeOf(route, file))) return;
    const checkedAt = signProps?.[0]?.verifyingTime ?? Date.now();
    const isStale = !isRecent(checkedAt, VERDICTS_HOLD) || isOutdated(getState(), file);
    const isMissing = isJustShown && isDocumentMissing(signProps);
    const isPatient = signProps?.some(isVerdictAwaited);
    if (signProps && !isStale && !isMissing && !isPatient) return;
    void dispatch(checkSignatures(route, [file], { isRepeated: isMissing, isPatient }));
  };
