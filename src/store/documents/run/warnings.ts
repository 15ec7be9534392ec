import type { ProcessOperations } from '../../../types/batches';
import type { RunOrder } from './run';

/** What is doubtful about a run that could begin: the user decides. */
export interface RunWarnings {
  readonly MCHD?: readonly string[];
  readonly encryptCertificates?: readonly string[];
  readonly signCertificate?: readonly string[];
}

const joined = (words: readonly string[]): string =>
  [words.slice(0, -1).join(', '), ...words.slice(-1)].filter(Boolean).join(' и ');

const operationNames = ({ sign, archiving, encrypt }: ProcessOperations): readonly string[] => [
  ...(sign ? ['подписи'] : []),
  ...(archiving ? ['архивировании'] : []),
  ...(encrypt ? ['шифровании'] : []),
];

/** "Использовать сертификат и доверенность при подписи файлов?" */
export function warningQuestion({ operations, recipients = [] }: RunOrder, warnings: RunWarnings): string {
  const certificates =
    (warnings.encryptCertificates ? recipients.length : 0) + (warnings.signCertificate ? 1 : 0);
  const subjects = [
    ...(certificates > 0 ? [certificates > 1 ? 'сертификаты' : 'сертификат'] : []),
    ...(warnings.MCHD ? ['доверенность'] : []),
  ];
  return `Использовать ${joined(subjects)} при ${joined(operationNames(operations))} файлов?`;
}
