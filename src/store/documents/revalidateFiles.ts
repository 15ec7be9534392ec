import { SECTION } from '../../constants/sections';
import { baseName } from '../../shared/files/baseName';
import { extensionOf, withoutExtension } from '../../shared/files/pathExtension';
import { timestampOf } from '../../shared/text/timestampOf';
import type { DocumentFileEntry } from '../../types/documents';
import type { FileInfo } from '../../types/fileInfo';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import type { NoticePlace } from '../user/errors';
import { notifyFailure } from '../user/notifyFailure';
import { checkChangedOutside } from './checkSignatures';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { factsAtLastCheck, isSameDocument } from './isSameDocument';
import { asSeen } from './seen';
import { signatureVerdict } from './signatureVerdict';

const isTrusted = ({ signProps }: DocumentFileEntry): boolean =>
  ['valid', 'awaited'].includes(signatureVerdict(signProps) ?? '');

/**
 * Whether the signatures are valid, or at least not known to be invalid, for example because a revocation service is unreachable.
 */
const isUndoubted = (file: DocumentFileEntry): boolean =>
  isTrusted(file) || signatureVerdict(file.signProps) === 'unknown';

/**
 * Whether the file has an intact signature, even if the signer's certificate is not valid. The signature shows whether the
 * document is still the one that the user has seen, or was replaced by another.
 */
const namesDocument = (file: DocumentFileEntry): boolean =>
  isTrusted(file) || Boolean(file.signProps?.some(({ contentDigest }) => contentDigest !== undefined));

interface RevalidationOptions {
  /** Where failures are shown; by default in the tab `route`. */
  readonly toldIn?: NoticePlace;
  /**
   * Set if the user opens the file to read it. It must then match what its row shows now, even if they have seen another version
   * before.
   */
  readonly isOpened?: boolean;
}

/**
 * Checks listed files again before they are used, and returns them as they are now. Leaves out documents that were replaced since
 * the user saw them, and shows a notice that ends in `notDone`, such as "не сохранён".
 */
export const revalidateFiles =
  (
    route: string,
    files: DocumentList,
    notDone: string,
    { toldIn = route, isOpened }: RevalidationOptions = {},
  ): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    const checked = await dispatch(checkChangedOutside(route, files));
    const now = new Map(checked.map((file) => [file.id, file]));
    // Use size and times of the check, so that a letter rejects the file if it changes after the check.
    const asFound = (file: DocumentFileEntry): DocumentFileEntry => {
      const found = now.get(file.id);
      return found ? { ...found, ...factsAtLastCheck(found) } : file;
    };
    const changeOf = (file: DocumentFileEntry): string | undefined => {
      const found = now.get(file.id) ?? file;
      if (isTrusted(file) && !isUndoubted(found)) {
        return 'Он изменился после проверки, и подпись больше не подтверждается';
      }
      const seen = isOpened ? file : asSeen(getState().documents.seen, file);
      // If the verdict differs from the one that the user saw first, the row has shown them the change, so compare with the row.
      const known = isUndoubted(seen) === isUndoubted(found) ? seen : file;
      return !namesDocument(known) || isSameDocument(known, found)
        ? undefined
        : 'После проверки его заменили другим. Посмотрите, что в нём и кем он подписан, и повторите';
    };
    const forged = files.flatMap((file) => {
      const text = changeOf(file);
      return text ? { ...file, text } : [];
    });
    const failures = forged.map(({ name, text }) => ({
      title: `Документ ${name} ${notDone}`,
      text,
      service: SECTION.documents,
      operation: 'Проверка подписи',
      timestamp: timestampOf(),
    }));
    dispatch(notifyFailure(toldIn, failures));
    if (forged.length > 0) dispatch(documentsActions.noteSeen({ files: forged.map(asFound) }));
    // If a signature was replaced, its document is left out as well: it may not be the one that was signed.
    const gone = new Set(forged.flatMap(({ path, signProps }) => [path, signProps?.[0]?.originalFile]));
    return files.filter(({ path }) => !gone.has(path)).map(asFound);
  };

export interface SignedDocument extends Partial<FileInfo> {
  readonly id: string;
  readonly path: string;
  readonly name: string;
  /**
   * Path of the document's detached signature. Set only if other programs would not find the document, because it is in another
   * folder or has another name. Its copy is then named after the signature: "договор.pdf" for "договор.pdf.sig".
   */
  readonly documentOf?: string;
}

/**
 * Returns the path where other programs look for the document of a signature: "договор.pdf" for "договор.pdf.sig". The document
 * keeps its own path if the signature's name lacks the file type, as in "договор.sig", or if the user chose a document for which
 * the signature is not valid.
 */
function placeOfDocument({ path, signProps = [], chosenDocument }: DocumentFileEntry, document: string) {
  const beside = withoutExtension(path);
  const isOther = chosenDocument === document && !signProps.some(({ isValidSign }) => isValidSign);
  return isOther || extensionOf(beside) !== extensionOf(document) ? document : beside;
}

/** Returns the documents of detached signatures that are not among `files`. Without them, the signatures cannot be verified. */
export async function documentsOf(files: DocumentList): Promise<readonly SignedDocument[]> {
  const given = new Set(files.map(({ path }) => path));
  const wanted = new Map(
    files.flatMap((signature) => {
      const [signer] = signature.signProps ?? [];
      const path = signer?.isDetached ? signer.originalFile : undefined;
      if (!path || given.has(path)) return [];
      const place = placeOfDocument(signature, path);
      const checked = signer?.checkedFiles?.find((noted) => noted.path === path);
      return [[place, { path, checked, ...(path !== place && { documentOf: signature.path }) }]];
    }),
  );
  if (wanted.size === 0) return [];
  const paths = [...wanted.values()].map(({ path }) => path);
  const found = new Map((await invokeBackend('readFilesAnew', paths)).map((file) => [file.path, file]));
  // Missing and unreachable files are included, so that copying or sending them reports the error.
  return [...wanted].map(([place, { path, checked, documentOf }]) => ({
    ...found.get(path),
    ...checked,
    path,
    id: path,
    name: baseName(place),
    documentOf,
  }));
}
