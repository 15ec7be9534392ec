import type { SignProfile } from '../../../types/signProfile';
import { hasStamp, needsStamp } from '../timestampErrors';

/** Returns which errors prevent a profile from being saved. */
export function profileErrors(profile: SignProfile) {
  const { operationSign, operationArchiving, operationEncryption, signatureStandard } = profile;
  const stamps = needsStamp(signatureStandard) ? profile.settingsCAdES : profile.settingsCMS;
  return {
    name: !profile.profileName?.trim(),
    operations: !operationSign && !operationArchiving && !operationEncryption,
    path: Boolean(profile.isPathToSave && !profile.selectedPath),
    stamps: Boolean(operationSign) && hasStamp(signatureStandard, stamps) && !stamps?.TSP,
  };
}
