import { endsWithin } from '../../../shared/endsWithin';
import type { DocumentFileEntry } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import { checkCertificatesOnce } from '../../certificates/checkCertificates';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { checkChangedOutside, checkSignatures } from '../checkSignatures';
import { documentsActions } from '../documentsSlice';
import type { DocumentList } from '../documentsState';
import { isSameDocument } from '../isSameDocument';
import { asSeen } from '../seen';
import { isSignatureFile } from '../signatureVerdict';
import { findWarnings, selectQuestioned } from './findWarnings';
import { createRunSnapshot } from './createRunSnapshot';
import { type RunSnapshot, signRoute } from './run';
import type { RunWarnings } from './warnings';

/** A run snapshot, and what was found on the disk for it. */
export interface StableRunSnapshot {
  readonly order: RunSnapshot;
  readonly isFolderMissing: boolean;
  /** Names of documents that have changed since the user saw them in the list. */
  readonly changed: readonly string[];
  /**
   * What `findWarnings` has found, if the run encrypts without signing. If it signs, `findWarnings` is called later, after the
   * user has confirmed the documents.
   */
  readonly warnings: RunWarnings;
}

/**
 * Takes a snapshot of a tab and checks its files and certificates. Starts again if the user changes the tab before slow drives
 * have responded, or if a contact gets another certificate.
 */
export const stabilizeRunSnapshot =
  (key: string): AppThunk<Promise<StableRunSnapshot>> =>
  async (dispatch, getState) => {
    const changed = new Map<string, string>();
    for (;;) {
      const order = createRunSnapshot(getState(), key);
      const { pathToSaveFile: folder } = order.settings;
      const { sign, encrypt } = order.operations;
      const [isFolderThere, found, { warnings }] = await Promise.all([
        !folder || invokeBackend('getFolderStatus', folder),
        dispatch(lookAgain(order)),
        encrypt && !sign
          ? dispatch(findWarnings(order, selectQuestioned(getState(), signRoute(key))))
          : { warnings: {} },
        // Check now, so that the new snapshot replaces a revoked certificate of a contact by another one of the same contact.
        encrypt && sign && dispatch(checkCertificatesOnce(order.recipients ?? [])),
      ]);
      for (const { id, name } of found) changed.set(id, name);
      const now = createRunSnapshot(getState(), key);
      if (!asksTheSame(order, now)) continue;
      const names = now.files.flatMap(({ id }) => changed.get(id) ?? []);
      return { order: now, isFolderMissing: !isFolderThere, changed: names, warnings };
    }
  };

/**
 * Compares what the user has chosen, and the certificates to encrypt for. Other new facts about files and certificates do not
 * count.
 */
const asksTheSame = (one: RunSnapshot, other: RunSnapshot): boolean => wishesOf(one) === wishesOf(other);

function wishesOf({ files, operations, settings, recipients = [] }: RunSnapshot): string {
  const { signCertificate, contacts = [], MCHD, MCHDSigns = [] } = settings;
  const idOf = (certificate?: PkiItem) => certificate?.hash ?? certificate?.id;
  const chosen = {
    signCertificate: idOf(signCertificate),
    encryptCertificates: recipients.map(idOf),
    contacts: contacts.map(({ id }) => id),
    MCHD: MCHD?.fileInfo.path,
    MCHDSigns: MCHDSigns.map(({ path }) => path),
  };
  return JSON.stringify([files.map(({ path }) => path), operations, { ...settings, ...chosen }]);
}

/** The same timeout that the backend worker has for drives that do not respond. */
const PATIENCE_MS = 3000;

/**
 * Reads size and times of the files again, and updates their rows, because the user confirms the files as they are now. If the
 * run signs, also checks new and changed signatures. Returns the files that have changed since the user saw them.
 */
const lookAgain =
  ({ key, files, operations }: RunSnapshot): AppThunk<Promise<RunSnapshot['files']>> =>
  async (dispatch, getState) => {
    const fullRoute = signRoute(key);
    const signatures = operations.sign ? files.filter(isSignatureFile) : [];
    const unchecked = signatures.filter(({ signProps }) => !signProps);
    const checkedAnew = new Map<string, DocumentFileEntry>();
    const note = (checked: DocumentList) => checked.forEach((file) => checkedAnew.set(file.id, file));
    const checking = Promise.all([
      dispatch(checkSignatures(fullRoute, unchecked)).then(note),
      dispatch(checkChangedOutside(fullRoute, signatures)).then(note),
    ]);
    const [now, areChecked] = await Promise.all([
      invokeBackend(
        'readFilesAnew',
        files.map(({ path }) => path),
      ),
      signatures.length > 0 && endsWithin(PATIENCE_MS, checking),
    ]);
    const found = new Map(now.map((file) => [file.path, file]));
    const { seen } = getState().documents;
    const changed = files.filter((file) => {
      const { size = file.size, mtime = file.mtime } = found.get(file.path) ?? {};
      // If the check takes too long, only size and time tell whether a signature has changed.
      const signProps = areChecked ? (checkedAnew.get(file.id) ?? file).signProps : undefined;
      return !isSameDocument(asSeen(seen, file), { ...file, size, mtime, signProps });
    });
    dispatch(documentsActions.updateFileFacts({ fullRoute, now }));
    return changed;
  };
