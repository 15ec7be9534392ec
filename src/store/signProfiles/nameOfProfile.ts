import type { SignProfile } from '../../types/signProfile';

/** Imported profiles may have no name. */
export const nameOfProfile = (id: string, profile?: SignProfile): string =>
  profile?.profileName?.trim() || `Профиль #${id}`;
