/*
 * Prints the result for a signed file: one verdict over all its signatures, remarks on what is
 * wrong, the facts about the file, and then a block for each signer, newest first.
 * `signatureVerdict` gives the overall result, while each `SignerReportBlock` works out its own.
 * `MchdReportSection` uses this section too, for signatures in separate files.
 */
import { Text } from '@react-pdf/renderer';
import { baseName } from '../../../shared/files/baseName';
import { bytesToSize, tally } from '../../../shared/text/format';
import {
  decidingSigner,
  isSignatureWrong,
  signatureVerdict,
} from '../../../store/documents/signatureVerdict';
import type { SignerProps } from '../../../types/signatures';
import { Line, StatusLine, Subtitle, timeOf, negatedUnless as inWords } from './reportLines';
import type { ReportedFile } from './reportContents';
import { SignerReportBlock } from './SignerReportBlock';

/**
 * Milliseconds for sorting. A signature without a time gets 0 and so ends up below the dated ones.
 */
const signedAt = ({ signingTime }: SignerProps): number => (signingTime ? +new Date(signingTime) : 0);

export function SignatureReportSection({ file }: { readonly file: ReportedFile }) {
  // Entries marked as not signed count neither in the verdict nor in the number of signatures.
  const signers = (file.signProps ?? []).filter(({ isNotSigned }) => !isNotSigned);
  const verdict = signatureVerdict(signers);
  // Any other verdict means that the check was not completed. Only then is the reason of the
  // deciding signer printed at the top. Otherwise the reasons appear in the signers' blocks.
  const isChecked = verdict === 'valid' || verdict === 'broken';
  const isValid = verdict === 'valid';
  // Noun and adjective must agree in number, so they are chosen together. No signer at all takes
  // the singular, like one.
  const [signatures, valid] =
    signers.length > 1
      ? ['Электронные подписи документа ', 'действительны']
      : ['Электронная подпись документа ', 'действительна'];
  // Taken from the first signer in the order of the file, not from the newest one, and used for
  // the file as a whole.
  const isDetached = signers[0]?.isDetached;
  const originalFile = signers[0]?.originalFile;
  return (
    <>
      <StatusLine isValid={isValid} reason={isChecked ? undefined : decidingSigner(signers)?.reason}>
        {isChecked ? `${signatures}${inWords(isValid, valid)}` : 'Не удалось проверить подпись'}
      </StatusLine>
      {signers.some(isSignatureWrong) && (
        <Text>Файл был изменен или одна из подписей не соответствует файлу</Text>
      )}
      {signers.some(({ certs = [] }) => certs.some(({ status, isUnproven }) => !status && !isUnproven)) && (
        <Text>Один или несколько сертификатов недействительны</Text>
      )}
      <Subtitle>Проверяемые файлы</Subtitle>
      {isDetached && (
        <Line label="Исходный документ ">{originalFile ? baseName(originalFile) : 'не найден'}</Line>
      )}
      <Line label={isDetached ? 'Файл подписи ' : 'Подписанный документ '}>{file.name}</Line>
      <Line label="Создан ">{timeOf(file.birthtime)}</Line>
      <Line label="Размер ">{bytesToSize(file.size)}</Line>
      <Subtitle>
        {tally(signers.length, ['Поставлена', 'Поставлено'], ['подпись', 'подписи', 'подписей'])}
      </Subtitle>
      {[...signers]
        .sort((a, b) => signedAt(b) - signedAt(a))
        .map((signer, index) => (
          <SignerReportBlock key={index} signer={signer} number={index + 1} />
        ))}
    </>
  );
}
