import { findCertificate } from '../../shared/certificates/certificateLists';
import { isPast } from '../../shared/text/isPast';
import { longDate } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import type { RootState } from '../state';
import { initialCertificatesState } from './certificatesState';

/** When a contact or profile was saved with the certificate, nobody may have been able to tell what it is worth. */
const KNOWN = { isUnproven: false };

/** Each record has one other that says that it has expired: views that show it are not drawn anew for nothing. */
const expired = new WeakMap<PkiItem, PkiItem>();

function asOfNow(certificate: PkiItem): PkiItem {
  const { notAfter, status, isUnproven } = certificate;
  const isBad = status === false && !isUnproven;
  if (!notAfter || isBad || !isPast(notAfter)) return certificate;
  const known = expired.get(certificate) ?? {
    ...certificate,
    ...KNOWN,
    status: false,
    reason: `Срок действия истёк ${longDate(notAfter)}`,
  };
  expired.set(certificate, known);
  return known;
}

/** One record as long as its verdict is the same, for the same reason. */
const judged = new WeakMap<PkiItem, PkiItem>();

function asKnownElsewhere({ verdictsElsewhere }: RootState['certificate'], certificate: PkiItem): PkiItem {
  const verdict = verdictsElsewhere[certificate.hash ?? ''];
  if (!verdict) return certificate;
  const before = judged.get(certificate);
  if (before && before.status === verdict.status && before.reason === verdict.reason) return before;
  const known = { ...certificate, ...KNOWN, ...verdict };
  judged.set(certificate, known);
  return known;
}

const missing = new WeakMap<PkiItem, PkiItem>();

/**
 * One that has to be imported before it can be used. Of some in profiles from an earlier installation not even the owner is known.
 */
function asMissing(certificate: PkiItem): PkiItem {
  const { subjectFriendlyName: owner, category } = certificate;
  const section = category === 'MY' ? 'Личные сертификаты' : 'Других пользователей';
  const known = missing.get(certificate) ?? {
    ...certificate,
    subjectFriendlyName: owner ?? 'Сертификат не установлен',
    status: false,
    isUnproven: true,
    reason: `${owner ? 'Сертификата нет в хранилище. ' : ''}Импортируйте его в раздел «${section}»`,
  };
  missing.set(certificate, known);
  return known;
}

const isNameless = ({ id, subjectFriendlyName, x509 }: PkiItem): boolean =>
  Boolean(id) && subjectFriendlyName === undefined && x509 === undefined;

/**
 * A certificate that was chosen earlier, with what is known of it now: profiles and contacts keep it as it was on the day
 * on which they were saved, and it may have expired since its last check.
 */
export const withCurrentStatus = (
  { certificate }: Pick<RootState, 'certificate'>,
  chosen: PkiItem,
): PkiItem =>
  asOfNow(
    findCertificate(certificate.userCertsList, chosen) ??
      (isNameless(chosen) ? asMissing(chosen) : asKnownElsewhere(certificate, chosen)),
  );

/**
 * Earlier versions have kept certificates in contacts and profiles without their text. Of one that is not in the store there is nothing
 * to work with; before the store has been read, nobody can tell.
 */
export const isNotInStore = ({ certificate }: Pick<RootState, 'certificate'>, kept: PkiItem): boolean =>
  !kept.x509 &&
  certificate.userCertsList !== initialCertificatesState.userCertsList &&
  !findCertificate(certificate.userCertsList, kept);

/** What `withCurrentStatus` says, for a certificate that a contact or profile keeps: it may have to be imported first. */
export const asKeptNow = (state: Pick<RootState, 'certificate'>, kept: PkiItem): PkiItem =>
  isNotInStore(state, kept) ? asMissing(kept) : withCurrentStatus(state, kept);
