import { isSameCertificate } from '../../shared/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { RootState } from '../state';

/**
 * A certificate that was chosen earlier, with what is known of it now: profiles and contacts keep it as it was on the day
 * on which they were saved.
 */
export const asKnownNow = ({ certificate }: Pick<RootState, 'certificate'>, chosen: PkiItem): PkiItem =>
  certificate.userCertsList.find((one) => isSameCertificate(one, chosen)) ?? chosen;
