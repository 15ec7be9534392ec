/*
 * Prints the block of one signer: the verdict, the signature format and time, the time stamps, the
 * state of the certificate, and its details. Each result can be good, bad or not established, and
 * the third must not be worded as the second. CAdES signatures get a line about the OCSP response,
 * others one about the certificate chain.
 */
import { Text } from '@react-pdf/renderer';
import { getSignFormat } from '../../../shared/certificates/getSignFormat';
import { signingTimeInWords } from '../../../shared/certificates/signingTimeInWords';
import { timestampVerdict } from '../../../shared/certificates/timestampVerdict';
import { isSignatureWrong, signerVerdict } from '../../../store/documents/signatureVerdict';
import type { SignerProps, TSPProps } from '../../../types/signatures';
import { timestampKindName } from '../../documents/info/timestampKindName';
import {
  BAD,
  GOOD,
  Line,
  NO_DATA,
  quoted,
  SignerCertificate,
  StatusLine,
  timeOf,
  negatedUnless,
} from './reportLines';

interface SignerReportBlockProps {
  readonly signer: SignerProps;
  /**
   * Position in the printed order, counted from 1, not the place in the file.
   */
  readonly number: number;
}

export function SignerReportBlock({ signer, number }: SignerReportBlockProps) {
  const { isCades, ocsp, timestamps = [], certs = [] } = signer;
  // A stored result for the chain wins. Only if it is undefined do the certificates decide, and an
  // empty list then counts as valid, so a negative OCSP response is not printed for it. The line
  // about the chain is left out when there are no certificates.
  const { isCertChainValid = certs.every(({ status }) => status) } = signer;
  // Used for the status only. The line about mathematical correctness needs `isSignatureWrong` as
  // well, because `isValidSign` can be false for a signature that was not checked, and that must
  // read "не проверена".
  const found = signerVerdict(signer);
  const isValid = found === 'valid';
  // The certificate may have expired since the time stamp, so say for which time the signature is valid.
  const asOf = signer.provenTime ? ` на момент штампа времени ${timeOf(signer.provenTime)}` : '';
  const status = isValid ? `Действительна${asOf}` : found === 'broken' ? 'Недействительна' : 'Не проверена';
  // Has three states: true and false can each give a line, while undefined means there is no
  // answer and prints nothing.
  const wasGood = ocsp?.SRStatus;
  // Only the first address is named. Without one, the line ends after the time of signing.
  const responder = ocsp?.OCSPUrls?.[0];
  return (
    <>
      <StatusLine isValid={isValid} reason={signer.reason}>
        {`Статус подписи ${number}: ${status}`}
      </StatusLine>
      <Line label="Стандарт ">{getSignFormat(signer)}</Line>
      <Line label="Время подписи ">{signingTimeInWords(signer.signingTime, certs[0]) || NO_DATA}</Line>
      {timestamps.map((stamp, index) => (
        <TimeStamp key={index} stamp={stamp} />
      ))}
      {/* A negative OCSP response is left out if the chain is valid: it is forged, or later than the signature. */}
      {isCades && (wasGood || (wasGood === false && !isCertChainValid)) && (
        <Line label="Сертификат ">
          {`${negatedUnless(wasGood, 'действовал')} на момент подписания ${responder ? `, проверено на ${quoted(responder)}` : ''}`}
        </Line>
      )}
      <Line label="Математическая корректность ">
        {signer.isValidSign || isSignatureWrong(signer)
          ? negatedUnless(signer.isValidSign, 'верна')
          : 'не проверена'}
      </Line>
      {!isCades && certs.length > 0 && (
        <Line label="Цепочка сертификатов ">
          {certs[0]?.isUnproven ? 'не проверена' : negatedUnless(isCertChainValid, 'действительна')}
        </Line>
      )}
      {certs.length > 0 && <SignerCertificate certificate={certs[0]} />}
    </>
  );
}

/**
 * Prints one time stamp as a sentence, with the verdict as a nested coloured text. `Line` cleans
 * the string parts and leaves that nested element as it is. The reason follows on a line of its
 * own if the stamp is not valid.
 */
function TimeStamp({ stamp }: { readonly stamp: TSPProps }) {
  const { Type, Time, TsaName } = stamp;
  // `isUnproven` matters only if the stamp is not valid, and then separates "не проверен" from
  // "недействителен".
  const { isValid, isUnproven, reason } = timestampVerdict(stamp);
  return (
    <>
      <Line label={`${timestampKindName(Type) ?? 'Штамп времени на данные'} `}>
        {timeOf(Time)}
        {TsaName && `, получено из Службы штампов времени ${quoted(TsaName)}`}. Штамп времени
        <Text style={{ color: isValid ? GOOD : BAD }}>
          {isValid ? ' действителен' : isUnproven ? ' не проверен' : ' недействителен'}
        </Text>
        .
      </Line>
      {!isValid && reason && <Line label="">{reason}</Line>}
    </>
  );
}
