import type { ReactNode } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { decidingSigner, signatureVerdict, signerVerdict } from '../../../store/documents/signatureVerdict';
import type { DocumentFileEntry } from '../../../types/documents';
import { EllipsisText } from '../../common/text/EllipsisText';
import { FileTypeIcon } from '../../common/icons/FileTypeIcon';
import { ItemLine } from '../ItemLine';

interface AttorneySignProps {
  readonly sign: DocumentFileEntry;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** One of the principal's signatures under a power of attorney: whose it is, and whether it can be relied on. */
export function AttorneySign({ sign: { name, signProps }, children }: AttorneySignProps) {
  const isKnown = signProps !== undefined && signatureVerdict(signProps) !== 'awaited';
  // A file with several signers shows one whose signature does not hold, if there is any.
  const signer = isKnown ? (decidingSigner(signProps) ?? signProps[0]) : undefined;
  const owner = signer?.certs?.[0]?.subjectFriendlyName ?? (signer && 'Сертификат не найден');
  const isBroken = signer && signerVerdict(signer) === 'broken';
  const verdict = signer?.isValid ? 'Действительна' : isBroken ? 'Недействительна' : 'Не проверена';
  return (
    <ItemLine>
      <FileTypeIcon extension="sig" badge={signer && (signer.isValid && signer.certs ? 'good' : 'bad')} />
      <div className="texts" data-tip={owner && showDirectionMarks(name)}>
        <EllipsisText>{owner ?? showDirectionMarks(name)}</EllipsisText>
        <div className="note">
          {signer ? [verdict, !signer.isValid && signer.reason].filter(Boolean).join(' · ') : 'Проверяется'}
        </div>
      </div>
      {children}
    </ItemLine>
  );
}
