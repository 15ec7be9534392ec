import type { ProcessOperations } from '../../types/batches';
import type { ProcessSettings } from '../../types/documents';
import type { SignProfile } from '../../types/signProfile';

/** Fields of a profile that have another name in the settings of a tab, or do not exist there. */
type OtherField =
  | ('isPathToSave' | 'selectedPath' | 'operationCopy')
  | ('selectedCertificateOfSign' | 'selectedCertificatesOfEncryption')
  | ('id' | 'profileName' | 'profileSaved' | 'imageArea')
  | (
      'operationSign' | 'operationArchiving' | 'operationEncryption' | 'operationDecryption' | 'operationSave'
    );

/**
 * Returns the settings for a tab that uses the profile. They are a copy, so later changes to the profile do not affect the tab.
 */
export const settingsOfProfile = (
  id: string,
  profile: SignProfile,
): ProcessSettings & Record<Exclude<keyof SignProfile, OtherField>, unknown> => ({
  signProfile: id,
  signatureStandard: profile.signatureStandard,
  signatureEncoding: profile.signatureEncoding,
  signType: profile.signType,
  signatureExtension: profile.signatureExtension,
  settingsCMS: profile.settingsCMS,
  settingsCAdES: profile.settingsCAdES,
  fileEncoding: profile.fileEncoding,
  encryptionAlgorithm: profile.encryptionAlgorithm,
  resultFilesCreateCopy: Boolean(profile.operationCopy),
  pathToSaveFile: profile.isPathToSave ? (profile.selectedPath ?? '') : '',
  deleteSourceFiles: Boolean(profile.deleteSourceFiles),
  separateArchivesForSignResults: Boolean(profile.separateArchivesForSignResults),
  isAddStampToPdf: Boolean(profile.isAddStampToPdf),
  MCHD: profile.MCHD && { fileInfo: profile.MCHD },
  MCHDSigns: profile.MCHDSigns,
  signCertificate: profile.selectedCertificateOfSign,
  encryptCertificates: profile.selectedCertificatesOfEncryption ?? [],
  contacts: [],
});

export const operationsOfProfile = (profile: SignProfile): ProcessOperations => ({
  sign: Boolean(profile.operationSign),
  encrypt: Boolean(profile.operationEncryption),
  archiving: Boolean(profile.operationArchiving),
  reverse: false,
});
