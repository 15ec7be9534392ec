import { addCertificates, isSameCertificate, withoutCertificates } from '../../shared/certificateLists';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import type { CertificateChoice } from './certificatesState';

/** What is left out stays as it is. */
export interface ChoiceChange {
  /** Opening and closing begin with an empty choice. */
  readonly show?: boolean;
  readonly typeCertificates?: readonly string[];
  readonly title?: string;
  readonly typeOperation?: string;
  /** Takes the place of the choice, or with `multy` joins it. */
  readonly addCert?: readonly PkiItem[];
  readonly multy?: boolean;
  readonly searchString?: string;
  readonly addContact?: LocalContact;
  readonly removeContact?: LocalContact;
  readonly removeCert?: PkiItem;
}

const holdsAny = ({ certificates }: LocalContact, chosen: readonly PkiItem[]): boolean =>
  (certificates ?? []).some((certificate) => chosen.some((one) => isSameCertificate(one, certificate)));

export function changeChoice(before: CertificateChoice, change: ChoiceChange): CertificateChoice {
  const { show, addCert, multy, addContact, removeContact, removeCert } = change;
  let selectedCerts = show === undefined ? before.selectedCerts : [];
  let { selectedContacts } = before;
  if (addCert) selectedCerts = multy ? addCertificates(selectedCerts, addCert) : addCert;
  if (addContact) {
    selectedCerts = addCertificates(selectedCerts, addContact.certificates);
    if (!selectedContacts.some(({ id }) => id === addContact.id))
      selectedContacts = [...selectedContacts, addContact];
  }
  if (removeContact) {
    selectedContacts = selectedContacts.filter(({ id }) => id !== removeContact.id);
    selectedCerts = withoutCertificates(selectedCerts, removeContact.certificates ?? []);
  }
  if (removeCert) {
    selectedCerts = withoutCertificates(selectedCerts, [removeCert]);
    // A contact goes with the last of its certificates.
    selectedContacts = selectedContacts.filter(
      (contact) => !holdsAny(contact, [removeCert]) || holdsAny(contact, selectedCerts),
    );
  }
  return {
    typeOperation: change.typeOperation || before.typeOperation,
    showPanel: show ?? before.showPanel,
    title: change.title || before.title,
    typeCertificates: change.typeCertificates ?? before.typeCertificates,
    selectedCerts,
    selectedContacts,
    searchString: change.searchString ?? (show === false ? '' : before.searchString),
  };
}
