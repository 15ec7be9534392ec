/*
 * Holds the stored signature profiles beside the drafts that the user edits, and the choices made
 * in the panels for powers of attorney. A draft begins as the stored profile or as default values.
 * Edits then go through `change`, which puts a new object in place of the draft and leaves the
 * stored profile as it was. No reducer here copies a draft back: `saveAllProfiles` receives the
 * complete new map instead. Most edits need an existing draft, so one must be created first; the
 * two certificate reducers create it themselves. Closing a profile tab drops its draft, and
 * removing a certificate clears it from the drafts that sign with it.
 */
import { createSlice } from '@reduxjs/toolkit';
import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import type { LocalContact } from '../../types/contacts';
import type { DocumentFileEntry, PowerOfAttorney } from '../../types/documents';
import type { PkiItem } from '../../types/pkiItem';
import type { SignProfile } from '../../types/signProfile';
import { withoutDraftProxy } from '../withoutDraftProxy';
import { certificateRemoved } from '../certificateRemoved';
import { deleteTabData } from '../deleteTabData';
import { reducerOf } from '../reducerOf';
import { setterOf } from '../setterOf';
import { createDefaultSignProfile } from './defaultProfile';
import { signsWith } from './signsWith';

/** Values by the id of a profile, which is also the key of its tab: "3" for "/signProfileSettings/:3". */
type ById<T> = Record<string, T>;

/**
 * The maps share their keys, so the draft of profile "3" is found under "3" too. A draft can exist
 * without a stored profile under the same id, as for a new one.
 */
export interface SignProfilesState {
  /** The profiles as they are stored. */
  settingsProfile: ById<SignProfile>;
  /** Copies of the profiles that are being edited. */
  settingsProfileDraft: ById<SignProfile>;
  /**
   * A key of `settingsProfile`, though nothing ensures that a profile with this id is stored.
   */
  defaultProfile: string;
  /** The choice in the panel for powers of attorney: `null` for none. There is no entry while the panel is closed. */
  signProfileMCHDDraft: ById<PowerOfAttorney | null>;
  /**
   * Follows the same rule as `signProfileMCHDDraft`: `null` is an open panel without a choice, a
   * missing entry is a closed one.
   */
  signProfileMCHDSignsDraft: ById<readonly DocumentFileEntry[] | null>;
}

/**
 * The key `settings` must equal the `reducerPath` of the slice, or else typed selectors would look
 * for the state in the wrong place.
 */
declare module '../state' {
  interface RootState {
    readonly settings: SignProfilesState;
  }
}

const initialState: SignProfilesState = {
  settingsProfile: {},
  settingsProfileDraft: {},
  defaultProfile: '1',
  signProfileMCHDDraft: {},
  signProfileMCHDSignsDraft: {},
};

/** Changes the draft of a profile. Does nothing if the profile is not being edited. */
function change(state: SignProfilesState, id: string, changes: Partial<SignProfile>): void {
  // A draft may be the very object that is stored in `settingsProfile`, because `beginDraft` does
  // not copy it. Spreading into a new object keeps the edit out of the stored profile; assigning
  // to a field of `draft` could change both.
  const draft = state.settingsProfileDraft[id];
  if (draft) state.settingsProfileDraft[id] = { ...draft, ...changes };
}

/**
 * The new value travels under the name of the field itself, as in `{ index: '3', profileName: 'A'
 * }`.
 */
type FieldChange<Name extends keyof SignProfile> = { readonly index: string } & Pick<SignProfile, Name>;
/**
 * Uses `name` both to pick the value from the payload and to write it, so one call gives a typed
 * reducer for one field.
 */
const setField = <Name extends keyof SignProfile>(name: Name) =>
  reducerOf((state: SignProfilesState, payload: FieldChange<Name>) =>
    change(state, payload.index, { [name]: payload[name] }),
  );

/**
 * A flag that was never set counts as off, so the first toggle makes it `true`. Use it only for
 * on/off fields, since the result is a boolean. Without a draft, `change` discards the value.
 */
const toggle = (name: keyof SignProfile) =>
  reducerOf((state: SignProfilesState, id: string) =>
    change(state, id, { [name]: !state.settingsProfileDraft[id]?.[name] }),
  );

/**
 * Starts over even if there is a draft already, so its unsaved edits are lost.
 */
function beginDraft(state: SignProfilesState, id: string): void {
  state.settingsProfileDraft[id] = state.settingsProfile[id] ?? createDefaultSignProfile(id);
}

/** Earlier versions stored "CAdES" for a long-term signature. */
const asNamedToday = (profile: SignProfile): SignProfile =>
  profile.signatureStandard === 'CAdES' ? { ...profile, signatureStandard: 'CAdES-XLT1' } : profile;

const set = setterOf<SignProfilesState>();

/**
 * `name` is only the prefix of action types, such as "settingsSlice/changeProfileName", while
 * `reducerPath` is the key in the state.
 */
export const signProfilesSlice = createSlice({
  name: 'settingsSlice',
  reducerPath: 'settings',
  initialState,
  reducers: {
    saveAllProfiles: reducerOf((state: SignProfilesState, profiles: ById<SignProfile>) => {
      // Replaces the whole map, so a caller that adds or removes one profile must pass all the
      // others too. Drafts are not touched.
      state.settingsProfile = Object.fromEntries(
        Object.entries(profiles).map(([id, profile]) => [id, asNamedToday(profile)]),
      );
    }),
    changeDefaultProfile: set('defaultProfile'),

    createSignProfileDraft: reducerOf(beginDraft),
    createSignProfileWithACertificate: reducerOf((state: SignProfilesState, id: string) => {
      // This must come first, because `change` ignores an id without a draft.
      beginDraft(state, id);
      change(state, id, { operationSign: true });
    }),

    changeProfileName: setField('profileName'),
    changeSignatureStandard: setField('signatureStandard'),
    changeSignatureEncoding: setField('signatureEncoding'),
    changeSignType: setField('signType'),
    changeSignatureExtension: setField('signatureExtension'),
    changeFileEncoding: setField('fileEncoding'),
    changeEncryptionAlgorithm: setField('encryptionAlgorithm'),
    changeSelectedPath: setField('selectedPath'),
    saveSettingsCMS: reducerOf(
      (
        state: SignProfilesState,
        { index, settings }: { index: string; settings: SignProfile['settingsCMS'] },
      ) => change(state, index, { settingsCMS: settings }),
    ),
    saveSettingsCAdES: reducerOf(
      (
        state: SignProfilesState,
        { index, settings }: { index: string; settings: SignProfile['settingsCAdES'] },
      ) => change(state, index, { settingsCAdES: settings }),
    ),
    changeOperationSign: toggle('operationSign'),
    changeOperationArchiving: toggle('operationArchiving'),
    changeOperationEncryption: toggle('operationEncryption'),
    changeIsPathToSave: toggle('isPathToSave'),
    changeOperationCopy: toggle('operationCopy'),
    changeSourceFileDeleting: toggle('deleteSourceFiles'),
    changeProfileSeparateArchivesForSignResults: toggle('separateArchivesForSignResults'),
    changeProfileAddStampToPdf: toggle('isAddStampToPdf'),

    saveMCHDToSettingsDraft: reducerOf(
      (state: SignProfilesState, { index, data }: { index: string; data?: SignProfile['MCHD'] }) =>
        change(state, index, { MCHD: data }),
    ),
    saveMCHDSignsToSettingsDraft: reducerOf(
      (state: SignProfilesState, { index, data }: { index: string; data?: SignProfile['MCHDSigns'] }) =>
        change(state, index, { MCHDSigns: data }),
    ),
    setSignProfileMCHDDraft: reducerOf(
      (state: SignProfilesState, { index, data }: { index: string; data?: PowerOfAttorney }) => {
        // `null` keeps the entry in place, so an open panel without a choice differs from a closed
        // one.
        state.signProfileMCHDDraft[index] = data ?? null;
      },
    ),
    deleteSignProfileMCHDDraft: reducerOf((state: SignProfilesState, { index }: { index: string }) => {
      delete state.signProfileMCHDDraft[index];
    }),
    setSignProfileMCHDSignsDraft: reducerOf(
      (state: SignProfilesState, { index, data }: { index: string; data?: readonly DocumentFileEntry[] }) => {
        state.signProfileMCHDSignsDraft[index] = data ?? null;
      },
    ),
    deleteSignProfileMCHDSignsDraft: reducerOf((state: SignProfilesState, { index }: { index: string }) => {
      delete state.signProfileMCHDSignsDraft[index];
    }),

    /** Creates a draft with default values if there is none. */
    changeCertificateSignInProfile: reducerOf(
      (
        state: SignProfilesState,
        { key, certificate, remove }: { key: string; certificate?: PkiItem; remove?: boolean },
      ) => {
        // Keeps a draft that is already there. A new one gets default values, even if a profile is
        // stored under this key.
        state.settingsProfileDraft[key] ??= createDefaultSignProfile(key);
        if (certificate) change(state, key, { selectedCertificateOfSign: certificate });
        // Runs last, so `remove` wins if a certificate is passed as well.
        if (remove) change(state, key, { selectedCertificateOfSign: {} });
      },
    ),
    changeCertificateEntryptInProfile: reducerOf(
      (state: SignProfilesState, { key, ...recipients }: ProfileRecipientsChange) => {
        const { certificate, removeCert, contacts = [], removeContacts = [] } = recipients;
        const draft = (state.settingsProfileDraft[key] ??= createDefaultSignProfile(key));
        // Later steps build on `chosen`, and the draft gets the result once, at the end.
        let chosen = withoutDraftProxy(draft.selectedCertificatesOfEncryption) ?? [];
        if (certificate) chosen = addCertificates(chosen, [certificate]);
        if (removeCert) chosen = withoutCertificates(chosen, [removeCert]);
        chosen = addCertificates(chosen, certificatesOf(contacts));
        // Removals of contacts come after additions, so a certificate that is in both lists ends
        // up removed. With A chosen, B passed as `certificate` and a contact in `removeContacts`
        // that has A, the result is B alone.
        chosen = withoutCertificates(chosen, certificatesOf(removeContacts));
        change(state, key, { selectedCertificatesOfEncryption: chosen });
      },
    ),
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        // Tabs of other screens can have the same key, so the screen is checked before the draft
        // is deleted.
        if (route === 'signProfileSettings') delete state.settingsProfileDraft[index];
      })
      .addCase(certificateRemoved, (state, { payload: certificate }) => {
        // Covers the drafts only, and in them only the certificate for signing, not the recipients
        // of encryption.
        for (const [id, draft] of Object.entries(withoutDraftProxy(state.settingsProfileDraft))) {
          if (signsWith(draft, certificate)) change(state, id, { selectedCertificateOfSign: {} });
        }
      }),
});

/**
 * Contacts without certificates add nothing. Reducers above may use this constant because they run
 * only after the module has loaded.
 */
const certificatesOf = (contacts: readonly LocalContact[]): readonly PkiItem[] =>
  contacts.flatMap(({ certificates }) => certificates ?? []);

/**
 * The changes can be combined in one action, and those left out have no effect.
 */
interface ProfileRecipientsChange {
  readonly key: string;
  readonly certificate?: PkiItem;
  readonly removeCert?: PkiItem;
  readonly contacts?: readonly LocalContact[];
  readonly removeContacts?: readonly LocalContact[];
}

export const signProfilesActions = signProfilesSlice.actions;

/** The profile that new tabs begin with. */
export const selectDefaultProfile = ({
  settings,
}: {
  /**
   * The result is undefined while no profile is stored under the default id, as before the
   * profiles are loaded.
   */
  readonly settings: SignProfilesState;
}): SignProfile | undefined => settings.settingsProfile[settings.defaultProfile];
