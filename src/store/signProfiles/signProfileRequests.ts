import { SECTION } from '../../constants/sections';
import { storedJson } from '../../shared/storedJson';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import type { SignProfile } from '../../types/signProfile';
import { changeDatabase, queryDatabase } from '../requests/database';
import { loadUserParam, saveUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { createDefaultSignProfile } from './defaultProfile';
import { readStoredProfile } from './readStoredProfile';
import { signProfilesActions } from './signProfilesSlice';

const service = SECTION.documents;
const READING = { service, operation: 'Получение из базы данных' };

export interface LoadedProfiles {
  /** By id. */
  readonly profiles: Readonly<Record<string, SignProfile>>;
  /** Ids of profiles that cannot be read. `profiles` has default values for them, so that the user can replace them. */
  readonly damaged: readonly string[];
  /** One error for each damaged profile. These profiles stay unchanged in the database. */
  readonly errorMsgs: readonly ErrorMsg[];
}

export async function loadSignProfiles(): Promise<LoadedProfiles> {
  const rows = await queryDatabase<{ id: number; profile: string }>(
    'SELECT id, profile FROM sign_profiles ORDER BY id',
    [],
    READING,
  );
  const errorMsgs: ErrorMsg[] = [];
  const profiles: Record<string, SignProfile> = {};
  const damaged: string[] = [];
  for (const { id, profile } of rows) {
    try {
      profiles[id] = readStoredProfile(id, profile);
    } catch (error) {
      const profileName = `Повреждённый профиль #${id}`;
      profiles[id] = { ...createDefaultSignProfile(String(id)), id, profileName };
      damaged.push(String(id));
      const text = `Профиль ${id}: ${error instanceof Error ? error.message : String(error)}`;
      errorMsgs.push({
        ...READING,
        title: 'Не удалось получить профили подписи',
        text,
        timestamp: timestampOf(),
      });
    }
  }
  return { profiles, damaged, errorMsgs };
}

/** Adds a profile. If the wanted id is already in use, for example by a damaged profile, takes the next free one. */
const ADD = `INSERT INTO sign_profiles (id, profile) VALUES (coalesce(
  (SELECT max(id) + 1 FROM sign_profiles WHERE EXISTS (SELECT 1 FROM sign_profiles WHERE id = ?)), ?), ?)`;
const REPLACE = 'INSERT OR REPLACE INTO sign_profiles (id, profile) VALUES (?, ?)';

/** Stores a profile and returns its id. A profile without an id is new, and never replaces another one. */
export async function saveSignProfileToDb(wantedId: number, profile: SignProfile): Promise<number> {
  const text = storedJson(profile);
  const { lastInsertRowid = wantedId } = await changeDatabase(
    [
      profile.id === undefined
        ? { query: ADD, values: [wantedId, wantedId, text] }
        : { query: REPLACE, values: [wantedId, text] },
    ],
    { service, operation: 'Сохранение в базу данных' },
  );
  return lastInsertRowid;
}

export async function deleteSignProfileFromDb(id: number): Promise<void> {
  await changeDatabase([{ query: 'DELETE FROM sign_profiles WHERE id = ?', values: [id] }], {
    service,
    operation: 'Удаление из базы данных',
  });
}

/** Stores which profile new tabs start with. */
export const chooseDefaultProfile =
  (id: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await saveUserParam('sign', id);
    dispatch(signProfilesActions.changeDefaultProfile(id));
  };

/** Loads the stored profiles and the choice of the default one. Without a choice, the first profile becomes the default. */
export const readSignProfiles = (): AppThunk<Promise<void>> => async (dispatch) => {
  const [{ profiles, damaged, errorMsgs }, chosen] = await Promise.all([
    loadSignProfiles(),
    loadUserParam('sign'),
  ]);
  dispatch(signProfilesActions.saveAllProfiles(profiles));
  dispatch(notifyFailure('/documents', errorMsgs));
  const sound = Object.keys(profiles).filter((id) => !damaged.includes(id));
  // Compare as numbers, because earlier versions may have stored "2.0".
  const known = sound.find((id) => Number(id) === Number(chosen));
  if (known) dispatch(signProfilesActions.changeDefaultProfile(known));
  else await dispatch(chooseDefaultProfile(sound[0] ?? '1'));
};

export const removeProfile = (route: string, id: string): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    await deleteSignProfileFromDb(Number(id));
    const { [id]: _gone, ...others } = getState().settings.settingsProfile;
    dispatch(signProfilesActions.saveAllProfiles(others));
  });
