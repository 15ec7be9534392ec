import type { OcspRefusal } from './ocsp';
import type { TimeStampRefusal } from './timeStamp';

/** Why a time stamp is not valid, each in one sentence for the user. */
export const STAMP_REFUSALS: Readonly<Record<TimeStampRefusal, string>> = {
  otherData: 'Штамп времени сделан не для этой подписи',
  badSignature: 'Подпись службы под штампом времени неверна',
  unknownHash: 'Алгоритм штампа времени ненадёжен или не поддерживается',
  serviceNotFound: 'Нет сертификата службы, которая сделала штамп времени',
  serviceNotEntitled: 'Сертификат службы не предназначен для штампов времени',
  serviceExpired: 'Сертификат службы не действовал, когда был сделан штамп времени',
};

/** The same for the answer of an OCSP service. */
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
