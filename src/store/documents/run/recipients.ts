import { isPast } from '../../../shared/text/isPast';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { withStatusOrImportHint, withCurrentStatus, needsImport } from '../../certificates/withCurrentStatus';
import { checkCertificates } from '../../certificates/checkCertificates';
import { hasSupportedKeyAlgorithm, selectIsForEncryption } from '../../certificates/lists';
import { selectContact } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import { nameOf } from '../../mail/drafts/peopleByAddress';
import type { AppThunk, RootState } from '../../state';

/** Leaves out certificates with other algorithms, which contacts may have for other programs. */
export const usableCertificates = ({ certificates }: LocalContact): readonly PkiItem[] =>
  certificates?.filter(hasSupportedKeyAlgorithm) ?? [];

export const canReceive = (contact: LocalContact): boolean => usableCertificates(contact).length > 0;

/**
 * Returns the certificates that can be used for encryption, with their current status instead of the one stored in the contact.
 */
function selectUsable(state: RootState, contact: LocalContact): readonly PkiItem[] {
  return (
    usableCertificates(contact)
      // Older contacts may have only the name of a certificate, which is not enough to encrypt.
      .filter((one) => selectIsForEncryption(state, one) && !needsImport(state, one))
      .map(({ status: _, ...one }) => withCurrentStatus(state, one))
  );
}

/** An unknown revocation status does not count against a certificate. */
const isGood = ({ status, isUnproven }: PkiItem): boolean => status !== false || isUnproven === true;

/**
 * Returns the certificates to encrypt for. The key of a revoked certificate may be stolen, that of an expired one lost, so they
 * are used only if the contact has no good one.
 */
export function selectCertificatesOf(state: RootState, contact: LocalContact): readonly PkiItem[] {
  const usable = selectUsable(state, contact);
  const good = usable.filter(isGood);
  return good.length > 0 ? good : usable;
}

/**
 * Returns the certificates of a contact that must be imported, or else their owners could not open the encrypted files. A contact
 * may have certificates of several people. Leaves out expired certificates, and owners who have another one.
 */
export function selectMissingOf(state: RootState, contact: LocalContact): readonly PkiItem[] {
  const owners = new Set(selectCertificatesOf(state, contact).map((one) => one.subjectFriendlyName));
  return usableCertificates(contact).filter(
    (one) =>
      needsImport(state, one) &&
      !owners.has(one.subjectFriendlyName) &&
      !(one.notAfter && isPast(one.notAfter)),
  );
}

/** Returns the present address book entry of a chosen contact; undefined if it was deleted. */
export function selectRecipient(state: RootState, { id }: LocalContact): ContactEntry | undefined {
  const contact = selectContact(state, String(id));
  return contact?.isInTheBasket ? undefined : contact;
}

/** Checks whether certificates of chosen contacts have been revoked. `watchCertificates` checks only those in the stores. */
export const checkRecipients =
  (chosen: readonly LocalContact[], isWanted: () => boolean): AppThunk<Promise<void>> =>
  (dispatch, getState) => {
    const people = chosen.flatMap((contact) => selectRecipient(getState(), contact) ?? []);
    return dispatch(checkCertificates(people.flatMap(usableCertificates), isWanted));
  };

/** Returns a text such as "«Иванов Иван»: Сертификат отозван." */
export const nameWithReason = ({ subjectFriendlyName, reason }: PkiItem): string =>
  `«${subjectFriendlyName}»${reason ? `: ${withFullStop(reason)}` : ''}`;

/**
 * Returns what is wrong with a chosen contact, as a text for the user. Undefined if none of the contact's certificates must be
 * imported first, and at least one is not known to be invalid.
 */
export function selectRecipientProblem(state: RootState, chosen: LocalContact): string | undefined {
  const contact = selectRecipient(state, chosen);
  if (!contact) return 'Контакта больше нет в адресной книге.';
  const certificates = selectUsable(state, contact);
  const [missing] = selectMissingOf(state, contact);
  if (missing) return nameWithReason(withStatusOrImportHint(state, missing));
  if (certificates.length === 0) return 'У контакта нет сертификата для шифрования.';
  if (certificates.some(isGood)) return undefined;
  const reason = certificates.at(-1)?.reason;
  return ['Сертификат контакта недействителен.', reason && withFullStop(reason)].filter(Boolean).join(' ');
}

export const nameOfRecipient = (contact: LocalContact): string =>
  nameOf(contact) || contact.organization || contact.email || 'Без имени';
