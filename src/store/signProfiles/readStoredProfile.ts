import { isSwitchedOn } from '../../shared/isSwitchedOn';
import type { TimestampSettings } from '../../types/processing';
import type { SignProfile } from '../../types/signProfile';

type Switches<T> = { [Key in keyof T]-?: NonNullable<T[Key]> extends boolean ? Key : never }[keyof T];
type UnreadSwitch = 'operationDecryption' | 'operationSave' | 'profileSaved';

const SWITCHES: Readonly<
  Record<Exclude<Switches<SignProfile>, UnreadSwitch> | Switches<TimestampSettings>, true>
> = {
  operationSign: true,
  operationArchiving: true,
  operationEncryption: true,
  isPathToSave: true,
  operationCopy: true,
  deleteSourceFiles: true,
  separateArchivesForSignResults: true,
  isAddStampToPdf: true,
  timestampOnSign: true,
  timestampOnData: true,
  useProxy: true,
};

/** Converts values while JSON is parsed. Earlier versions stored null for missing values, and some booleans as text. */
function reviveValue(key: string, value: unknown): unknown {
  if (Object.hasOwn(SWITCHES, key)) return isSwitchedOn(value);
  // A null in a list becomes a hole, which `filter` removes.
  return Array.isArray(value) ? value.filter(() => true) : (value ?? undefined);
}

/** Parses a stored profile, which any earlier version may have written. */
export function readStoredProfile(id: number, text: string): SignProfile {
  const stored = JSON.parse(text, reviveValue) as SignProfile;
  const isOfOldKind = stored.signatureStandard === 'CMS';
  // Earlier versions stored some names as numbers.
  const profileName = stored.profileName?.toString();
  // Earlier versions also stored some signing certificates with the `category` of another store. This is corrected below, or else
  // the profile would lose its certificate when the user deletes a copy of it from that store.
  const signer = stored.selectedCertificateOfSign;
  // An empty record stands for no power of attorney.
  const path = stored.MCHD?.path ?? stored.MCHD?.id;
  const MCHD = stored.MCHD && path ? { ...stored.MCHD, path } : undefined;
  return {
    ...stored,
    id,
    profileName,
    MCHD,
    MCHDSigns: MCHD && stored.MCHDSigns,
    ...(isOfOldKind && { signatureStandard: 'CAdES-BES' }),
    ...((signer?.hash || signer?.id) && { selectedCertificateOfSign: { ...signer, category: 'MY' } }),
  };
}
