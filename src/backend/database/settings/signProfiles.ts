import { storedJson } from '../../../shared/storedJson';
import type { Command, Store } from '../Store';

const WRITE = `INSERT INTO sign_profiles (id, profile) VALUES (?, ?)
  ON CONFLICT (id) DO UPDATE SET profile = excluded.profile`;

/**
 * Selects the id of the last profile. No row if there is only the default profile, with its original name and without a signing
 * certificate. Other changes to it do not count.
 */
const LAST_OWN = `SELECT max(id) AS id FROM sign_profiles HAVING count(*) > 1
  OR max(CASE WHEN json_valid(profile) THEN profile ->> '$.profileName' <> 'Профиль #1'
    OR profile ->> '$.selectedCertificateOfSign.hash' > '' ELSE 1 END)`;

/**
 * Replaces the default profile by the imported ones. If the user already has other profiles, these are kept and the imported ones
 * are added after them.
 */
export function saveImportedProfiles(store: Store, profiles: readonly object[]): true {
  if (!store.isOpen) return true;
  store.transaction(() => {
    const last = store.row<{ id: number }>(LAST_OWN)?.id ?? 0;
    const commands = profiles.map((profile, index): Command => ({
      text: WRITE,
      values: [last + index + 1, storedJson(profile)],
    }));
    store.run(commands);
  });
  return true;
}
