/*
 * Turns the reason codes of the trust checks into Russian sentences for the user. Refusals of time
 * stamps and OCSP answers are looked up in constant tables typed as full records, so a new reason
 * without a message does not compile. Chain faults go through a function instead, because their
 * text names the certificate concerned. `requestTimeStamp` throws the time stamp messages as error
 * texts.
 */
import type { CertificateData } from '../x509/certificate';
import type { ChainFault } from './chain';
import type { OcspRefusal } from './ocsp';
import type { TimeStampRefusal } from './timeStamp';

/** Messages for the user: why a time stamp is invalid. */
export const STAMP_REFUSALS: Readonly<Record<TimeStampRefusal, string>> = {
  otherData: 'Штамп времени сделан не для этой подписи',
  badSignature: 'Подпись службы под штампом времени неверна',
  unknownHash: 'Алгоритм штампа времени ненадёжен или не поддерживается',
  serviceNotFound: 'Нет сертификата службы, которая сделала штамп времени',
  serviceNotEntitled: 'Сертификат службы не предназначен для штампов времени',
  serviceExpired: 'Сертификат службы не действовал, когда был сделан штамп времени',
};

/** Messages for the user: why the answer of an OCSP service is refused. */
export const OCSP_REFUSALS: Readonly<Record<OcspRefusal, string>> = {
  otherCertificate: 'Служба OCSP ответила о другом сертификате',
  responderNotFound: 'Нет сертификата, которым подписан ответ службы OCSP',
  responderNotEntitled: 'Сертификат службы OCSP не даёт ей права отвечать за этот удостоверяющий центр',
  responderExpired: 'Сертификат службы OCSP не действовал, когда она ответила',
  responderRevoked: 'Сертификат службы OCSP отозван',
  badSignature: 'Подпись под ответом службы OCSP неверна',
  wrongNonce: 'Служба OCSP ответила на другой запрос',
  notYetValid: 'Часы службы OCSP или этого компьютера идут неверно',
  stale: 'Ответ службы OCSP устарел',
  unknownCriticalExtension: 'В ответе службы OCSP есть обязательное требование, неизвестное программе',
};

/** Returns a message for the user about a fault of this certificate. */
export function chainFaultInWords(fault: ChainFault, certificate: CertificateData): string {
  const name = `«${certificate.subjectFriendlyName}»`;
  switch (fault) {
    case 'revoked':
      return `Сертификат ${name} отозван`;
    case 'revocationUnknown':
      return `Неизвестно, отозван ли сертификат ${name}`;
    case 'expired':
      return `Срок действия сертификата ${name} истёк`;
    case 'notYetValid':
      return `Срок действия сертификата ${name} ещё не начался`;
    // The missing certificate cannot name itself, so the message takes the issuer's name from the
    // certificate that refers to it.
    case 'issuerNotFound':
      return `Не найден сертификат издателя «${certificate.issuerFriendlyName}»`;
    case 'untrustedRoot':
      return `Корневого сертификата ${name} нет среди доверенных`;
    case 'badSignature':
      return `Подпись под сертификатом ${name} неверна`;
    // Faults without a case of their own share this general message. A member newly added to
    // `ChainFault` also ends up here, with no compile error to point it out, unlike in the tables
    // above.
    default:
      return `Сертификат ${name} выпущен с нарушением правил`;
  }
}
