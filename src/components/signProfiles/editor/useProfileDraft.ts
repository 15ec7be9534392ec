import { useAppSelector } from '../../../store/state';
import type { SignProfile } from '../../../types/signProfile';
import { useTabKey } from '../../shell/tabPlace';

const NONE: SignProfile = {};

/** Returns the profile that is edited in this tab, and its id. */
export function useProfileDraft(): { readonly index: string; readonly draft: SignProfile } {
  const index = useTabKey();
  const draft = useAppSelector(({ settings }) => settings.settingsProfileDraft[index]) ?? NONE;
  return { index, draft };
}
