import { isBinExtension, isSignatureExtension } from '../../shared/extensions';
import type { DocumentFileEntry } from '../../types/documents';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { tellFailure } from '../user/tellFailure';
import { documentsActions } from './documentsSlice';
import { canBeChecked, isDocumentMissing } from './signatureVerdict';

interface CheckOptions {
  /** The user first chooses the document that a detached signature belongs to. */
  readonly showDialog?: boolean;
  /** Nobody has asked: what was told before is not told again. */
  readonly isRepeated?: boolean;
}

/** The last check of each file in each tab that has no answer yet. */
const underWay = new Map<string, symbol>();
const placeOf = (route: string, { path }: DocumentFileEntry): string => `${route}\n${path}`;

/**
 * Has the signatures of a listed file checked, and puts what comes out onto its row. Nothing happens to other files, and a
 * choice that was cancelled changes nothing.
 */
export const checkSignatures =
  (
    route: string,
    file: DocumentFileEntry,
    { showDialog, isRepeated }: CheckOptions = {},
  ): AppThunk<Promise<void>> =>
  async (dispatch) => {
    if (!canBeChecked(file)) return;
    const place = placeOf(route, file);
    const own = Symbol(place);
    underWay.set(place, own);
    const save = (data: Parameters<typeof documentsActions.updateFileInfo>[0]['data']) =>
      dispatch(
        documentsActions.updateFileInfo({
          routeName: routeFamily(route),
          fullRoute: route,
          fileId: file.id,
          data,
        }),
      );
    const saveFailure = (caught: unknown): void => {
      const [first] = Array.isArray(caught) ? (caught as readonly { title?: string }[]) : [];
      save([{ verifyError: true, reason: first?.title }]);
      dispatch(tellFailure(route, caught));
    };
    try {
      const { data, errorMsgs = [] } = await requestMain('getSignProps', {
        filepath: file.path,
        ...(showDialog && { showDialog }),
      });
      // A later check knows better.
      if (underWay.get(place) !== own) return;
      if (data?.length) {
        save(data);
        if (!isRepeated || !isDocumentMissing(data)) dispatch(tellFailure(route, errorMsgs));
      } else if (errorMsgs.length > 0 || !showDialog) {
        saveFailure(errorMsgs);
      }
    } catch (error) {
      if (underWay.get(place) === own) saveFailure(error);
    } finally {
      if (underWay.get(place) === own) underWay.delete(place);
    }
  };

const HOUR_MS = 3_600_000;
const FRESH_HOURS = 5;

/**
 * Checks the file that is shown when nobody has yet, or when the last check is hours old. Whoever comes to it again may
 * have brought back its missing document meanwhile. XML files are checked only where they are added.
 */
export const checkWhenNeeded =
  (route: string, file: DocumentFileEntry, isJustShown: boolean): AppThunk =>
  (dispatch) => {
    const { extname, signProps } = file;
    if (!isSignatureExtension(extname) && !isBinExtension(extname)) return;
    if (underWay.has(placeOf(route, file))) return;
    const checkedAt = signProps?.[0]?.verifyingTime ?? Infinity;
    const isStale = Date.now() - checkedAt >= FRESH_HOURS * HOUR_MS;
    const isMissing = isJustShown && isDocumentMissing(signProps);
    if (signProps && !isStale && !isMissing) return;
    void dispatch(checkSignatures(route, file, { isRepeated: isMissing }));
  };
