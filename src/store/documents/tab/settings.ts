/*
 * Updates what the documents state holds for each tab: its process settings, operations, drafts
 * and marks. Changes to single process settings go through `change`, which merges them into the
 * tab's entry in `processProps`. Operations, drafts and marks are stored in maps of their own, so
 * changing them leaves `processProps` as it is. `changeProcessSettings` skips many empty values,
 * so certificates, contacts and the removal of `MCHD` or `MCHDSigns` have reducers of their own.
 */
import { addCertificates, withoutCertificates } from '../../../shared/certificates/certificateLists';
import { getObjectKeys, objectIsEmpty } from '../../../shared/objects';
import type { ProcessOperations } from '../../../types/batches';
import type { LocalContact } from '../../../types/contacts';
import type { PowerOfAttorney, ProcessSettings } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { ChosenByHand, DocumentList, DocumentsState } from '../documentsState';

/** Reducers for the settings of a tab that signs, encrypts or archives. `index` is the tab's full route. */

function change(state: DocumentsState, index: string, changes: Partial<ProcessSettings>): void {
  // The merge is shallow: a nested object in `changes` replaces the stored one whole. A tab
  // without settings gets a new entry, because spreading undefined adds nothing.
  state.processProps[index] = { ...state.processProps[index], ...changes };
}

/** Replaces all settings of a tab. */
export function saveProcessSettings(
  state: DocumentsState,
  { fullRoute, settings }: { fullRoute: string; settings: ProcessSettings },
): void {
  state.processProps[fullRoute] = settings;
}

export type SettingsChange = { readonly index: string } & Omit<
  ProcessSettings,
  'signCertificate' | 'encryptCertificates' | 'contacts'
>;

/** If true, `changeProcessSettings` ignores an empty or false value for this setting, and the old value stays. */
const IS_KEPT_WHEN_EMPTY: Readonly<Record<Exclude<keyof SettingsChange, 'index' | 'pin'>, boolean>> = {
  signProfile: false,
  signatureStandard: true,
  signatureEncoding: true,
  signType: true,
  signatureExtension: true,
  settingsCMS: true,
  settingsCAdES: true,
  fileEncoding: true,
  encryptionAlgorithm: true,
  resultFilesCreateCopy: false,
  pathToSaveFile: false,
  deleteSourceFiles: false,
  separateArchivesForSignResults: true,
  isAddStampToPdf: false,
  MCHD: true,
  MCHDSigns: true,
};

export function changeProcessSettings(state: DocumentsState, { index, pin, ...given }: SettingsChange): void {
  // Picks the names to write. For example, `deleteSourceFiles: false` is stored, but an undefined
  // `MCHD` is skipped, so `setMCHDFile` has to remove it. Settings missing from the table, except
  // `pin`, are never written here.
  const taken = getObjectKeys(IS_KEPT_WHEN_EMPTY).filter((name) =>
    IS_KEPT_WHEN_EMPTY[name] ? given[name] : given[name] !== undefined,
  );
  // `change` would replace the whole `pin` record, so the old entries are spread in first. With
  // {a} stored, a given {b} leaves {a, b}, and a given {} leaves {}. Without `pin`, the record
  // stays untouched.
  change(state, index, {
    ...Object.fromEntries(taken.map((name) => [name, given[name]])),
    // An empty record deletes all rejected PINs. Otherwise the new ones are added.
    ...(pin && { pin: objectIsEmpty(pin) ? {} : { ...state.processProps[index]?.pin, ...pin } }),
  });
}

export function changeSignCertificate(
  state: DocumentsState,
  { index, cert, remove }: { index: string; cert?: PkiItem; remove?: boolean },
): void {
  if (cert) change(state, index, { signCertificate: cert });
  // Runs after the assignment above, so `remove` wins if both are given. With neither, nothing
  // changes.
  if (remove) change(state, index, { signCertificate: undefined });
}

export interface RecipientsChange {
  readonly index: string;
  /** Removes contacts, too. */
  readonly removeAll?: boolean;
  readonly certs?: readonly PkiItem[];
  readonly contacts?: readonly LocalContact[];
  readonly removeCert?: PkiItem;
  readonly removeContacts?: readonly LocalContact[];
}

/**
 * Certificates of chosen contacts are not added to `encryptCertificates`, but looked up when files are encrypted. So a replaced
 * certificate is not used, and removing a contact does not remove a certificate that another recipient shares.
 */
export function changeEncryptCertificates(
  state: DocumentsState,
  { index, removeAll, certs, contacts: added = [], removeCert, removeContacts = [] }: RecipientsChange,
): void {
  // The steps run in a fixed order: clear, add, remove. `removeAll` together with `certs`
  // therefore replaces the list, and a certificate that is both added and removed ends up removed.
  const settings = withoutDraftProxy(state.processProps[index]);
  let chosen = removeAll ? [] : (settings?.encryptCertificates ?? []);
  const before = removeAll ? [] : (settings?.contacts ?? []);
  chosen = addCertificates(chosen, certs);
  const known = new Set(before.map(({ id }) => id));
  const gone = new Set(removeContacts.map(({ id }) => id));
  // A contact already in the list keeps its old entry and place. For example, ids 1 and 2 with 2
  // and 3 added and 1 removed give 2 and 3.
  const contacts = [...before, ...added.filter(({ id }) => !known.has(id))].filter(({ id }) => !gone.has(id));
  if (removeCert) chosen = withoutCertificates(chosen, [removeCert]);
  change(state, index, { encryptCertificates: chosen, contacts });
}

/**
 * A setting that was never stored counts as off, so the first toggle turns it on.
 */
const toggle =
  (name: 'resultFilesCreateCopy' | 'deleteSourceFiles' | 'separateArchivesForSignResults') =>
  (state: DocumentsState, index: string): void =>
    change(state, index, { [name]: !state.processProps[index]?.[name] });

export const changeResultFilesCreateCopy = toggle('resultFilesCreateCopy');
export const changeSourceFileDeleting = toggle('deleteSourceFiles');
export const changeSeparateArchivesForSignResults = toggle('separateArchivesForSignResults');

/** Operations that `data` lacks stay unchanged. */
export function setProcessOperations(
  state: DocumentsState,
  { index, data }: { index: string; data: ProcessOperations },
): void {
  state.processOperations[index] = { ...state.processOperations[index], ...data };
}

interface OfTab<T> {
  readonly fullRoute: string;
  /** If undefined, the value is removed. */
  readonly data?: T;
}

export const setMCHDFile = (state: DocumentsState, { fullRoute, data }: OfTab<PowerOfAttorney>): void =>
  change(state, fullRoute, { MCHD: data });
export const setMCHDSigns = (state: DocumentsState, { fullRoute, data }: OfTab<DocumentList>): void =>
  change(state, fullRoute, { MCHDSigns: data });

export const setMCHDDraft = (state: DocumentsState, { fullRoute, data }: OfTab<PowerOfAttorney>): void => {
  // Stores null when there is no data, so the key still exists. `deleteMCHDDraft` removes the key
  // itself, which leaves undefined, and readers can tell the two apart.
  state.MCHDDraft[fullRoute] = data ?? null;
};
export const deleteMCHDDraft = (state: DocumentsState, { fullRoute }: { fullRoute: string }): void => {
  delete state.MCHDDraft[fullRoute];
};
export const setMCHDSignsDraft = (state: DocumentsState, { fullRoute, data }: OfTab<DocumentList>): void => {
  state.MCHDSignsDraft[fullRoute] = data ?? null;
};
export const deleteMCHDSignsDraft = (state: DocumentsState, { fullRoute }: { fullRoute: string }): void => {
  delete state.MCHDSignsDraft[fullRoute];
};

export function setSelectedSignAndEncyptDocuments(
  state: DocumentsState,
  { fullRoute, ...marks }: { fullRoute: string } & ChosenByHand,
): void {
  // An undefined mark would overwrite the stored one when spread, so such marks are dropped first.
  // Marks that are false or empty are still written.
  const given = Object.fromEntries(Object.entries(marks).filter(([, mark]) => mark !== undefined));
  state.selectedSignDocumentsInSignMaster[fullRoute] = {
    ...state.selectedSignDocumentsInSignMaster[fullRoute],
    ...given,
  };
}
