import { storedJson } from '../../../shared/storedJson';
import type { Command, Store } from '../Store';

const WRITE = `INSERT INTO sign_profiles (id, profile) VALUES (?, ?)
  ON CONFLICT (id) DO UPDATE SET profile = excluded.profile`;

/** The last row when the user has made something of his profiles already; none in a store as it begins. */
const LAST_OWN = `SELECT max(id) AS id FROM sign_profiles HAVING count(*) > 1
  OR max(CASE WHEN json_valid(profile) THEN profile ->> '$.profileName' <> 'Профиль #1'
    OR profile ->> '$.selectedCertificateOfSign.hash' > '' ELSE 1 END)`;

/**
 * The imported profiles take the first rows, that of the default profile included. Where an early version has never asked about them,
 * the user has profiles of his own by now: they stay, and the imported ones come behind them.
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
