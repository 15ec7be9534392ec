/*
 * Derives one flag for each kind of mistake from a profile, without changing it.
 */
import type { SignProfile } from '../../../types/signProfile';
import { hasTimestamp, needsTimestamp } from '../timestampErrors';

/** Returns which errors prevent a profile from being saved. */
export function profileErrors(profile: SignProfile) {
  const { operationSign, operationArchiving, operationEncryption, signatureStandard } = profile;
  const stamps = needsTimestamp(signatureStandard) ? profile.settingsCAdES : profile.settingsCMS;
  // A name of two blanks is trimmed to nothing and counts as missing. A missing TSP matters only
  // when the profile signs and its standard's settings ask for a timestamp.
  return {
    name: !profile.profileName?.trim(),
    operations: !operationSign && !operationArchiving && !operationEncryption,
    path: Boolean(profile.isPathToSave && !profile.selectedPath),
    stamps: Boolean(operationSign) && hasTimestamp(signatureStandard, stamps) && !stamps?.TSP,
  };
}
