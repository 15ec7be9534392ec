import { findCertificate } from '../../shared/certificates/certificateLists';
import { isPast } from '../../shared/text/isPast';
import { longDate } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import type { RootState } from '../state';
import { initialCertificatesState } from './certificatesState';

/** Overwrites the flag that a contact or profile may have stored, because the status is now known. */
const KNOWN = { isUnproven: false };

/** Cache of expired certificates with their new status. Views are not rendered again if they get the same object. */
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

/**
 * Cache of certificates with their status from `verdictsElsewhere`. Until the status changes, views get the same object and are
 * not rendered again.
 */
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
 * Marks a certificate that must be imported before it can be used. Some profiles of earlier versions do not even have the owner's
 * name.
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
 * Returns a certificate with its present status. Profiles and contacts store the status of the day when they were saved, and the
 * certificate may have expired since its last check.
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
 * Whether the certificate has to be imported before it can be used: earlier versions stored only its name in contacts and
 * profiles. False until the store has been read.
 */
export const needsImport = ({ certificate }: Pick<RootState, 'certificate'>, kept: PkiItem): boolean =>
  !kept.x509 &&
  certificate.userCertsList !== initialCertificatesState.userCertsList &&
  !findCertificate(certificate.userCertsList, kept);

/** Like `withCurrentStatus`, but also marks certificates that have to be imported first. */
export const withStatusOrImportHint = (state: Pick<RootState, 'certificate'>, kept: PkiItem): PkiItem =>
  needsImport(state, kept) ? asMissing(kept) : withCurrentStatus(state, kept);
