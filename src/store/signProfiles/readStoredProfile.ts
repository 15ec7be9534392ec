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

/** Earlier versions have left null where nothing was chosen, and have taken over some switches as texts. */
function asToday(key: string, value: unknown): unknown {
  if (Object.hasOwn(SWITCHES, key)) return isSwitchedOn(value);
  // What was left out of a list is a gap in it.
  return Array.isArray(value) ? value.filter(() => true) : (value ?? undefined);
}

/** A profile as the store has it, whichever version has put it there. */
export function readStoredProfile(id: number, text: string): SignProfile {
  const stored = JSON.parse(text, asToday) as SignProfile;
  const isOfOldKind = stored.signatureStandard === 'CMS';
  // Earlier versions have taken over names that were numbers.
  const profileName = stored.profileName?.toString();
  // And signers as if they were somebody else, whose certificates may go without the profile losing its own.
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
