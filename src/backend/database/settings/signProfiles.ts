import { storedJson } from '../../../shared/storedJson';
import type { Command, Store } from '../Store';

const WRITE = `INSERT INTO sign_profiles (id, profile) VALUES (?, ?)
  ON CONFLICT (id) DO UPDATE SET profile = excluded.profile`;

/** The imported profiles take the first rows, that of the default profile included; further rows stay. */
export function saveImportedProfiles(store: Store, profiles: readonly object[]): true {
  const commands = profiles.map((profile, index): Command => ({
    text: WRITE,
    values: [index + 1, storedJson(profile)],
  }));
  if (store.isOpen) store.run(commands);
  return true;
}
