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
import { factsIn, isSameDocument } from './isSameDocument';
import { asSeen } from './seen';
import { signatureVerdict } from './signatureVerdict';

const isTrusted = ({ signProps }: DocumentFileEntry): boolean =>
  ['valid', 'awaited'].includes(signatureVerdict(signProps) ?? '');

/** Nothing speaks against it, though an authority may be out of reach that could be asked before. */
const isUndoubted = (file: DocumentFileEntry): boolean =>
  isTrusted(file) || signatureVerdict(file.signProps) === 'unknown';

/** Only a signature that holds tells which document the user has seen, whatever its certificate is worth. */
const namesDocument = (file: DocumentFileEntry): boolean =>
  isTrusted(file) || Boolean(file.signProps?.some(({ contentDigest }) => contentDigest !== undefined));

interface Taken {
  /** Where the user is told, if not in the list itself. */
  readonly toldIn?: NoticePlace;
  /** The user is about to read the file: it has to be what its row shows now, whatever they have read before. */
  readonly isOpened?: boolean;
}

/**
 * Looks at files of a list once more before something is done with them, and gives them as they are now. Where somebody has put
 * another document into the place of the one that the row speaks of, the user is told what `notDone` says, and the others go on.
 */
export const revalidateFiles =
  (
    route: string,
    files: DocumentList,
    notDone: string,
    { toldIn = route, isOpened }: Taken = {},
  ): AppThunk<Promise<DocumentList>> =>
  async (dispatch, getState) => {
    const checked = await dispatch(checkChangedOutside(route, files));
    const now = new Map(checked.map((file) => [file.id, file]));
    // A letter takes it only as it was checked.
    const asFound = (file: DocumentFileEntry): DocumentFileEntry => {
      const found = now.get(file.id);
      return found ? { ...found, ...factsIn(found) } : file;
    };
    const changeOf = (file: DocumentFileEntry): string | undefined => {
      const found = now.get(file.id) ?? file;
      if (isTrusted(file) && !isUndoubted(found)) {
        return 'Он изменился после проверки, и подпись больше не подтверждается';
      }
      const seen = isOpened ? file : asSeen(getState().documents.seen, file);
      // If the verdict on the row has changed, the user knows that it is another file.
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
    // With a changed signature goes its document: it is not the one that was signed.
    const gone = new Set(forged.flatMap(({ path, signProps }) => [path, signProps?.[0]?.originalFile]));
    return files.filter(({ path }) => !gone.has(path)).map(asFound);
  };

export interface SignedDocument extends Partial<FileInfo> {
  readonly id: string;
  readonly path: string;
  readonly name: string;
  /** The signature, when other programs would not find the document beside it. */
  readonly documentOf?: string;
}

/**
 * Where other programs look for the document of a signature: "договор.pdf" for "договор.pdf.sig". The document keeps its own name if the
 * signature's name does not tell the type of the file, or if the user chose a document that the signature does not fit.
 */
function placeOfDocument({ path, signProps = [], chosenDocument }: DocumentFileEntry, document: string) {
  const beside = withoutExtension(path);
  const isOther = chosenDocument === document && !signProps.some(({ isValidSign }) => isValidSign);
  return isOther || extensionOf(beside) !== extensionOf(document) ? document : beside;
}

/** The documents of detached signatures that are not among the files themselves: without them nobody can tell what was signed. */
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
  // One that has gone, or whose drive is silent, is wanted all the same: whoever copies or sends it tells what is missing.
  return [...wanted].map(([place, { path, checked, documentOf }]) => ({
    ...found.get(path),
    ...checked,
    path,
    id: path,
    name: baseName(place),
    documentOf,
  }));
}
