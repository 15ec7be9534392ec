import type { ProcessOperations } from '../../../types/batches';
import type { RunSnapshot } from './run';

/** Problems that do not prevent a run. The user decides whether to continue. */
export interface RunWarnings {
  readonly MCHD?: readonly string[];
  readonly encryptCertificates?: readonly string[];
  readonly signCertificate?: readonly string[];
  /** Warnings that the source files will be lost. */
  readonly sources?: readonly string[];
}

const joined = (words: readonly string[]): string =>
  [words.slice(0, -1).join(', '), ...words.slice(-1)].filter(Boolean).join(' и ');

const operationNames = ({ sign, archiving, encrypt }: ProcessOperations): readonly string[] => [
  ...(sign ? ['подписи'] : []),
  ...(archiving ? ['архивировании'] : []),
  ...(encrypt ? ['шифровании'] : []),
];

/** For example "Использовать сертификат и доверенность при подписи и шифровании файлов и удалить исходные файлы?" */
export function warningQuestion({ operations, recipients = [] }: RunSnapshot, warnings: RunWarnings): string {
  const certificates =
    (warnings.encryptCertificates ? recipients.length : 0) + (warnings.signCertificate ? 1 : 0);
  const subjects = [
    ...(certificates > 0 ? [certificates > 1 ? 'сертификаты' : 'сертификат'] : []),
    ...(warnings.MCHD ? ['доверенность'] : []),
  ];
  const use = `использовать ${joined(subjects)} при ${joined(operationNames(operations))} файлов`;
  const question = joined([
    ...(subjects.length > 0 ? [use] : []),
    ...(warnings.sources ? ['удалить исходные файлы'] : []),
  ]);
  return `${question.charAt(0).toUpperCase()}${question.slice(1)}?`;
}
