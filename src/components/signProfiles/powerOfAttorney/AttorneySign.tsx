import type { ReactNode } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { decidingSigner, signatureVerdict, signerVerdict } from '../../../store/documents/signatureVerdict';
import type { DocumentFileEntry } from '../../../types/documents';
import { EllipsisText } from '../../common/text/EllipsisText';
import { FileTypeIcon } from '../../common/icons/FileTypeIcon';
import { ItemLine } from '../ItemLine';

interface AttorneySignProps {
  readonly sign: DocumentFileEntry;
  /** Icon buttons at the end of the line. */
  readonly children?: ReactNode;
}

/** Shows one of the principal's signatures on a power of attorney, with its verdict. */
export function AttorneySign({ sign: { name, signProps }, children }: AttorneySignProps) {
  const isKnown = signProps !== undefined && signatureVerdict(signProps) !== 'awaited';
  // If the file has several signers, shows one whose signature is not valid, if there is any.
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
