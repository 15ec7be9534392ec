import type { SignProfile } from '../../types/signProfile';
import { getQuorvex5Profiles } from './registry';
import { getQuorvexZode2Profiles } from './settingsFile';

/** Sign profiles of earlier generations of the product, in the order in which they are offered. */
export const legacyProfiles = async (): Promise<SignProfile[]> => [
  ...(await getQuorvex5Profiles()),
  ...(await getQuorvexZode2Profiles()),
];
