import { gravestFault, type ChainLink, type ChainResult } from '../../../platform/crypto';
import { longDate, longTime, shortDate } from '../../shared/text/dates';
import { isPast } from '../../shared/text/isPast';
import type { PkiItem } from '../../types/pkiItem';

/** Whether a certificate is valid. If not, `reason` says why, in one sentence for the user. */
export type Verdict = Required<Pick<PkiItem, 'status'>> &
  Pick<PkiItem, 'reason' | 'isUnproven' | 'isRevoked' | 'isUnanswered' | 'wasValid'>;

/**
 * Returns a verdict for each certificate of a checked chain, in the same order. `owner` is inserted into the reasons if the user
 * could not tell whose certificate is meant. It is in the genitive, such as "службы штампов времени".
 */
export const chainVerdict = ({ links }: ChainResult, owner = ''): Verdict[] =>
  links.map((_, member) => {
    const found = gravestFault(links, member);
    if (!found) return { status: true };
    const link = links[found.at]!;
    return {
      status: false,
      reason: reasonOf(link, found.fault, found.at > member, owner),
      ...(links.slice(member).some(({ faults }) => faults.includes('revoked')) && { isRevoked: true }),
      ...(found.fault === 'revocationUnknown' && {
        isUnproven: true,
        ...(hasAddresses(link) && { isUnanswered: true }),
      }),
    };
  });

/** Whether the certificate contains addresses for revocation data. */
const hasAddresses = ({ certificate: { ocspUrls, crlUrls } }: ChainLink): boolean =>
  ocspUrls.length + crlUrls.length > 0;

/** Where the user can import CA certificates. */
const TO_AUTHORITIES = 'в раздел «Удостоверяющие центры»';

type Fault = ChainLink['faults'][number];

/**
 * Says how to get the missing revocation data. CAs remove expired certificates from their CRLs, so only a CRL from before the
 * expiry helps.
 */
function whatHelps(link: ChainLink): string {
  const { certificate, goodFrom } = link;
  const { notAfter } = certificate;
  if (goodFrom)
    return `список отзыва выпущен ${longTime(goodFrom)}, это время ещё не наступило. Проверьте дату и время на этом компьютере`;
  if (isPast(notAfter)) return `нужен список отзыва, выпущенный до ${shortDate(notAfter)}`;
  return hasAddresses(link)
    ? 'удостоверяющий центр не ответил'
    : 'импортируйте список отзыва его издателя в раздел «Списки отзыва»';
}

function reasonOf(link: ChainLink, fault: Fault, isIssuer: boolean, owner: string): string {
  const { certificate, revokedAt, hasIssuersNamesake } = link;
  const name = `«${certificate.subjectFriendlyName}»`;
  const ofIssuer = isIssuer ? ` издателя ${name}` : owner && ` ${owner}`;
  const ofIssuersCertificate = isIssuer ? ` сертификата${ofIssuer}` : '';
  switch (fault) {
    case 'badSignature':
      return `Подпись под сертификатом${ofIssuer} неверна`;
    case 'untrustedRoot':
      return isIssuer || certificate.basicConstraints?.ca
        ? `Корневого сертификата ${name} нет среди доверенных: если доверяете этому центру, импортируйте его отдельным файлом ${TO_AUTHORITIES}`
        : `Сертификат выдан самому себе: чтобы доверять ему, экспортируйте его и импортируйте ${TO_AUTHORITIES}`;
    case 'issuerNotFound':
      return `${hasIssuersNamesake ? 'Нужен другой сертификат' : 'Нет сертификата'} издателя «${certificate.issuerFriendlyName}»: импортируйте его ${TO_AUTHORITIES}`;
    case 'revoked':
      return `Сертификат${ofIssuer} отозван${revokedAt ? ` ${longDate(revokedAt)}` : ''}`;
    case 'notAuthority':
    case 'pathTooLong':
      return `Издатель ${name} не вправе выпускать такие сертификаты`;
    case 'nameNotAllowed':
      return `Издатель не вправе выпускать сертификаты для ${name}`;
    case 'unknownCriticalExtension':
      return `В сертификате${ofIssuer} есть обязательное требование, неизвестное программе`;
    case 'badUsage':
      return 'Сертификат не предназначен для такого использования';
    case 'notYetValid':
      return isPast(certificate.notBefore)
        ? `Срок действия${ofIssuersCertificate} начался только ${longDate(certificate.notBefore)}`
        : `Срок действия${ofIssuersCertificate} начнётся ${longDate(certificate.notBefore)}: если этот день уже наступил, проверьте дату на этом компьютере`;
    case 'expired':
      return `Срок действия${ofIssuersCertificate} истёк ${longDate(certificate.notAfter)}`;
    case 'revocationUnknown':
      return `Не удалось узнать, не отозван ли сертификат${ofIssuer}: ${whatHelps(link)}`;
  }
}
