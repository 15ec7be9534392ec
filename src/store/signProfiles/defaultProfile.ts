import { emptyTimestampSettings } from '../../shared/certificates/emptyTimestampSettings';
import type { SignProfile } from '../../types/signProfile';

/** Returns the initial values of a new profile. `key` is its id as text. */
export const createDefaultSignProfile = (
  key: string,
): Required<Omit<SignProfile, 'id' | 'imageArea' | 'MCHD' | 'MCHDSigns'>> => ({
  profileName: `Профиль #${key}`,
  signatureStandard: 'CAdES-BES',
  signatureEncoding: 'DER',
  signType: 'attached',
  signatureExtension: 'sig',
  fileEncoding: 'DER',
  encryptionAlgorithm: 'ZODE_28147',
  operationSign: false,
  operationArchiving: false,
  operationEncryption: false,
  operationDecryption: false,
  isPathToSave: false,
  operationSave: false,
  operationCopy: false,
  deleteSourceFiles: false,
  settingsCMS: emptyTimestampSettings(),
  settingsCAdES: { ...emptyTimestampSettings(), timestampOnSign: true },
  selectedPath: '',
  profileSaved: key === '1',
  selectedCertificateOfSign: {},
  selectedCertificatesOfEncryption: [],
  separateArchivesForSignResults: false,
  isAddStampToPdf: false,
});
