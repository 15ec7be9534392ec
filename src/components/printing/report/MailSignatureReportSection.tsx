/*
 * Prints the result of checking a signed letter: the verdict with its reasons and warnings, the
 * letter's headers, and the certificates of its signers. The flags computed first keep three
 * outcomes apart: valid, not valid, and could not be checked. The texts below depend on them, so
 * an unfinished check is not worded as a bad signature.
 */
import { Text } from '@react-pdf/renderer';
import { tally } from '../../../shared/text/format';
import {
  doubtedSigner,
  signerAddressWarning,
  signingDayWarning,
  signersOf,
} from '../../../shared/mail/letterVerdict';
import { signingTimeInWords } from '../../../shared/certificates/signingTimeInWords';
import {
  inOneLine,
  Line,
  NO_DATA,
  SignerCertificate,
  StatusLine,
  Subtitle,
  timeOf,
  negatedUnless,
} from './reportLines';
import type { ReportedLetter } from './reportContents';

export function MailSignatureReportSection({ letter }: { readonly letter: ReportedLetter }) {
  const { verifyStatus = false, certificate, checkFailure } = letter;
  const signers = signersOf(certificate);
  // A letter without any known signer is still reported with one signature.
  const count = signers.length || 1;
  const doubted = doubtedSigner(certificate);
  // The signature matches the letter, but the certificate of the doubted signer could not be
  // proven good or bad.
  const isUnproven = verifyStatus && doubted?.isUnproven === true;
  const isChecked = checkFailure === undefined && !isUnproven;
  // A matching signature is not enough: with `verifyStatus: true` and no certificate the letter is
  // reported as not valid, and one doubted signer among several has the same effect.
  const isValid = verifyStatus && certificate !== undefined && !doubted;
  // At most one warning is printed. The one about the signing day is looked for only if there is
  // none about the address.
  const warning = signerAddressWarning(letter.From, certificate) ?? signingDayWarning(letter);
  return (
    <>
      <StatusLine isValid={isValid} reason={checkFailure}>
        {isChecked
          ? `Электронная подпись ${negatedUnless(isValid, 'действительна')}`
          : 'Не удалось проверить подпись'}
      </StatusLine>
      {isChecked && certificate && !verifyStatus && (
        <Text>Письмо было изменено или подпись не соответствует письму</Text>
      )}
      {doubted && !isUnproven && <Text>Сертификат недействителен</Text>}
      {isChecked && !certificate && <Text>Сертификат не указан</Text>}
      {doubted?.reason && <Line label="">{doubted.reason}</Line>}
      {warning && <Text>{inOneLine(warning)}</Text>}
      <Subtitle>Письмо</Subtitle>
      <Line label="Тема ">{letter.Subject}</Line>
      <Line label="От ">{letter.From}</Line>
      <Line label="Получено ">{timeOf(letter.Date)}</Line>
      <Subtitle>{tally(count, ['Поставлена', 'Поставлено'], ['подпись', 'подписи', 'подписей'])}</Subtitle>
      {isChecked && (
        <StatusLine isValid={isValid}>{`Статус подписи: ${isValid ? 'Д' : 'Не д'}ействительна`}</StatusLine>
      )}
      <Line label="Стандарт ">CMS</Line>
      <Line label="Время подписи ">{signingTimeInWords(letter.signingTime, certificate) || NO_DATA}</Line>
      <SignerCertificate certificate={certificate} />
      {signers.slice(1).map((cosigner, index) => (
        <SignerCertificate key={index} certificate={cosigner} />
      ))}
    </>
  );
}
