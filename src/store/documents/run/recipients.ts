import { isPast } from '../../../shared/text/isPast';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { asKeptNow, withCurrentStatus, isNotInStore } from '../../certificates/withCurrentStatus';
import { checkCertificates } from '../../certificates/checkCertificates';
import { hasPresentKey, selectIsForEncryption } from '../../certificates/lists';
import { selectContact } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import { nameOf } from '../../mail/drafts/peopleByAddress';
import type { AppThunk, RootState } from '../../state';

/** He may have others beside them, for other programs. */
export const usableCertificates = ({ certificates }: LocalContact): readonly PkiItem[] =>
  certificates?.filter(hasPresentKey) ?? [];

export const canReceive = (contact: LocalContact): boolean => usableCertificates(contact).length > 0;

/** What his card says of their validity may be old. */
function selectUsable(state: RootState, contact: LocalContact): readonly PkiItem[] {
  return (
    usableCertificates(contact)
      // Nothing can be encrypted for one of which the card has only the name.
      .filter((one) => selectIsForEncryption(state, one) && !isNotInStore(state, one))
      .map(({ status: _, ...one }) => withCurrentStatus(state, one))
  );
}

/** That nobody can say at the moment whether one was revoked speaks against nobody. */
const isGood = ({ status, isUnproven }: PkiItem): boolean => status !== false || isUnproven === true;

/**
 * The certificates that a contact's documents are encrypted for. Whoever has the key of a revoked one is not known, and that of
 * an expired one may be gone: beside a good one they are left out.
 */
export function selectCertificatesOf(state: RootState, contact: LocalContact): readonly PkiItem[] {
  const usable = selectUsable(state, contact);
  const good = usable.filter(isGood);
  return good.length > 0 ? good : usable;
}

/**
 * Certificates in force that are not at hand, of owners of whom nothing else is: a contact may have those of several people. They could
 * not open what is encrypted for the others.
 */
export function selectMissingOf(state: RootState, contact: LocalContact): readonly PkiItem[] {
  const owners = new Set(selectCertificatesOf(state, contact).map((one) => one.subjectFriendlyName));
  return usableCertificates(contact).filter(
    (one) =>
      isNotInStore(state, one) &&
      !owners.has(one.subjectFriendlyName) &&
      !(one.notAfter && isPast(one.notAfter)),
  );
}

/** A chosen contact as the address book has him now; nothing when he was removed. */
export function selectRecipient(state: RootState, { id }: LocalContact): ContactEntry | undefined {
  const contact = selectContact(state, String(id));
  return contact?.isInTheBasket ? undefined : contact;
}

/** Finds out whether certificates of chosen contacts were revoked since they were added: no list of them is checked. */
export const checkRecipients =
  (chosen: readonly LocalContact[], isWanted: () => boolean): AppThunk<Promise<void>> =>
  (dispatch, getState) => {
    const people = chosen.flatMap((contact) => selectRecipient(getState(), contact) ?? []);
    return dispatch(checkCertificates(people.flatMap(usableCertificates), isWanted));
  };

/** "«Иванов Иван»: Сертификат отозван." */
export const nameWithReason = ({ subjectFriendlyName, reason }: PkiItem): string =>
  `«${subjectFriendlyName}»${reason ? `: ${withFullStop(reason)}` : ''}`;

/** What is wrong with a chosen contact; nothing while one of his certificates is good, or still being checked. */
export function selectRecipientProblem(state: RootState, chosen: LocalContact): string | undefined {
  const contact = selectRecipient(state, chosen);
  if (!contact) return 'Контакта больше нет в адресной книге.';
  const certificates = selectUsable(state, contact);
  const [missing] = selectMissingOf(state, contact);
  if (missing) return nameWithReason(asKeptNow(state, missing));
  if (certificates.length === 0) return 'У контакта нет сертификата для шифрования.';
  if (certificates.some(isGood)) return undefined;
  const reason = certificates.at(-1)?.reason;
  return ['Сертификат контакта недействителен.', reason && withFullStop(reason)].filter(Boolean).join(' ');
}

export const nameOfRecipient = (contact: LocalContact): string =>
  nameOf(contact) || contact.organization || contact.email || 'Без имени';
