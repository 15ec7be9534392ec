import { Text } from '@react-pdf/renderer';
import { baseName } from '../../../shared/baseName';
import { bytesToSize, getDeclination } from '../../../shared/format';
import type { SignerProps } from '../../../types/signatures';
import { Line, StatusLine, Subtitle, timeOf, verdict } from './reportLines';
import type { ReportedFile } from './reportContents';
import { SignerReportBlock } from './SignerReportBlock';

/** Nothing counts as valid when there is nothing. */
const all = <T,>(list: readonly T[], isGood: (item: T) => boolean | undefined): boolean =>
  list.length > 0 && list.every(isGood);

const signedAt = ({ signingTime }: SignerProps): number => (signingTime ? +new Date(signingTime) : 0);

export function SignatureReportSection({ file }: { readonly file: ReportedFile }) {
  const signers = (file.signProps ?? []).filter(({ isNotSigned }) => !isNotSigned);
  const isValid = all(signers, (signer) => signer.isValid);
  const [signatures, valid] =
    signers.length > 1
      ? ['Электронные подписи документа ', 'действительны']
      : ['Электронная подпись документа ', 'действительна'];
  const isDetached = signers[0]?.isDetached;
  const originalFile = signers[0]?.originalFile;
  return (
    <>
      <StatusLine isValid={isValid}>{`${signatures}${verdict(isValid, valid)}`}</StatusLine>
      {!all(signers, ({ isValidSign }) => isValidSign) && (
        <Text>Файл был изменен или одна из подписей не соответствует файлу</Text>
      )}
      {!all(
        signers.flatMap(({ certs = [] }) => certs),
        ({ status }) => status,
      ) && <Text>Один или несколько сертификатов недействительны</Text>}
      <Subtitle>Проверяемые файлы</Subtitle>
      {isDetached && (
        <Line label="Исходный документ ">{originalFile ? baseName(originalFile) : 'не найден'}</Line>
      )}
      <Line label={isDetached ? 'Файл подписи ' : 'Подписанный документ '}>{file.name}</Line>
      <Line label="Создан ">{timeOf(file.birthtime)}</Line>
      <Line label="Размер ">{bytesToSize(file.size)}</Line>
      <Subtitle>
        {`Поставлено ${signers.length} ${getDeclination(signers.length, ['подпись', 'подписи', 'подписей'])}`}
      </Subtitle>
      {[...signers]
        .sort((a, b) => signedAt(b) - signedAt(a))
        .map((signer, index) => (
          <SignerReportBlock key={index} signer={signer} number={index + 1} />
        ))}
    </>
  );
}
