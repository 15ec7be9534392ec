import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { CertificateChoice } from './certificatesState';

/** Fields that are not given stay unchanged. */
export interface ChoiceChange {
  /** Opening or closing the panel clears the selection. Closing also clears the search. */
  readonly show?: boolean;
  readonly typeCertificates?: readonly string[];
  readonly title?: string;
  readonly typeOperation?: string;
  /** Replaces the selection; with `multy`, is added to it. */
  readonly addCert?: readonly PkiItem[];
  readonly multy?: boolean;
  readonly searchString?: string;
  readonly removeCert?: PkiItem;
}

export function changeChoice(before: CertificateChoice, change: ChoiceChange): CertificateChoice {
  const { show, addCert, multy, removeCert } = change;
  let selectedCerts = show === undefined ? before.selectedCerts : [];
  if (addCert) selectedCerts = multy ? addCertificates(selectedCerts, addCert) : addCert;
  if (removeCert) selectedCerts = withoutCertificates(selectedCerts, [removeCert]);
  return {
    typeOperation: change.typeOperation || before.typeOperation,
    showPanel: show ?? before.showPanel,
    title: change.title || before.title,
    typeCertificates: change.typeCertificates ?? before.typeCertificates,
    selectedCerts,
    searchString: change.searchString ?? (show === false ? '' : before.searchString),
  };
}
