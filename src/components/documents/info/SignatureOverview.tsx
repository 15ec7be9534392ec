/*
 * Turns the signatures of one document into an overall verdict, followed by a list with one row
 * per signature. The list uses a sorted copy while the overall verdict reads the stored order, so
 * the two can start with different signatures. With several signatures, a row opens its signature
 * through `useOpenDetail`; a single one has its details rendered below the list instead. As long
 * as `signProps` is undefined, both sections show a skeleton.
 */
import { styled } from '@mui/material/styles';
import { longTime } from '../../../shared/text/dates';
import { signatureVerdict, signerVerdict } from '../../../store/documents/signatureVerdict';
import type { DocumentFileEntry, RowSignProps } from '../../../types/documents';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { OwnerName } from '../../certificateViews/OwnerName';
import { PanelSection } from '../../common/panels/PanelSection';
import { StatusIcon } from '../../common/icons/Status';
import { SignatureDetails } from './SignatureDetails';
import { SkeletonListItem } from './skeletons';
import { useOpenDetail } from './useReport';
import { VerdictBox, VerdictRow } from './VerdictBox';

const Verdict = styled('div')(({ theme: { palette, typography } }) => ({
  display: 'flex',
  gap: 14,
  padding: '12px 16px',
  '& strong': { ...typography.subtitle2, fontSize: 14, display: 'block' },
  '& small': { ...typography.body2, display: 'block', color: palette.text.secondary },
}));

/** Sort key, newest first. Signatures without a time come before all others. */
const signedAt = ({ signingTime }: RowSignProps): number =>
  signingTime ? +new Date(signingTime) : Number.MAX_SAFE_INTEGER;

/** Shows the verdict on a signed file and the list of its signatures. If there is only one, also shows its details. */
export function SignatureOverview({ document: { signProps } }: { readonly document: DocumentFileEntry }) {
  const { openSignature } = useOpenDetail();
  // `toSorted` makes a copy, so the array in the document entry keeps its order. Signing times of
  // 10:00, none and 12:00 give the order none, 12:00, 10:00. Two signatures without a time compare
  // as 0 and keep their relative order.
  const signers = signProps?.toSorted((a, b) => signedAt(b) - signedAt(a));
  // This is merely the first signature of the sorted list. It is the sole one only where the
  // length is checked as well.
  const [only] = signers ?? [];
  return (
    <>
      <PanelSection title="Общий статус">
        <VerdictBox>{signProps ? <OverallStatus signers={signProps} /> : <SkeletonListItem />}</VerdictBox>
      </PanelSection>
      <PanelSection title={`Подписи документа${signers ? ` (${signers.length})` : ''}`}>
        <VerdictBox>
          {signers?.map((signer, index) => (
            <SignatureRow
              key={index}
              sign={signer}
              onOpen={signers.length > 1 ? () => openSignature(signer) : undefined}
            />
          )) ?? <SkeletonListItem />}
        </VerdictBox>
      </PanelSection>
      {only && signers?.length === 1 && <SignatureDetails sign={only} />}
    </>
  );
}

function OverallStatus({ signers }: { readonly signers: readonly RowSignProps[] }) {
  const verdict = signatureVerdict(signers);
  // The date and the note about the inner document come from the first signature in stored order.
  // With an empty list, both lines are left out.
  const checkedAt = signers[0]?.verifyingTime;
  // Returns early, so no check date appears while the answer about revocation is pending.
  if (verdict === 'awaited') {
    return (
      <Verdict>
        <StatusIcon status="working" size={24} />
        <div>
          <strong>Подпись документа проверяется</strong>
          <small>Удостоверяющий центр ещё не ответил, не отозван ли сертификат</small>
        </div>
      </Verdict>
    );
  }
  // A verdict that is neither valid nor unknown gets the `bad` icon, and the prefix «не» turns the
  // same sentence into «недействительна».
  const isValid = verdict === 'valid';
  return (
    <Verdict>
      <StatusIcon status={isValid ? 'good' : verdict === 'unknown' ? 'warning' : 'bad'} size={24} />
      <div>
        <strong>
          {verdict === 'unknown'
            ? 'Не удалось проверить подпись'
            : `Подпись документа ${isValid ? '' : 'не'}действительна`}
        </strong>
        {checkedAt !== undefined && <small>Проверено {longTime(new Date(checkedAt))}</small>}
        {/* The folder may contain another document with the same name, so say that the signed one is inside this file. */}
        {signers[0]?.isDetached === false && <small>Подписан документ внутри этого файла</small>}
      </div>
    </Verdict>
  );
}

interface SignatureRowProps {
  readonly sign: RowSignProps;
  /**
   * Without it, `VerdictRow` renders a plain row instead of a button with an arrow.
   */
  readonly onOpen?: () => void;
}

/** Shows the signer and the verdict on the signature. */
export function SignatureRow({ sign, onOpen }: SignatureRowProps) {
  const { certs, reason, provenTime } = sign;
  // The first certificate stands for the signer. If the list is missing or empty, the row says
  // that no certificate was found.
  const certificate = certs?.[0];
  const verdict = signerVerdict(sign);
  const isValid = verdict === 'valid';
  // `VerdictRow` tests this flag first, so «Проверяется» replaces both `words` and the reason
  // stays hidden.
  const isAwaited = verdict === 'awaited';
  return (
    <VerdictRow
      picture={
        <CertificateCategoryIcon
          category={certificate?.category}
          status={isAwaited ? undefined : isValid}
          isUnproven={verdict !== 'broken'}
        />
      }
      name={certificate ? <OwnerName certificate={certificate} /> : 'Сертификат не найден'}
      isValid={isValid}
      isAwaited={isAwaited}
      isUnproven={verdict === 'unknown'}
      words={[
        // The certificate may have expired since the time stamp, so say for which time the signature is valid.
        provenTime ? `Действительна на момент штампа времени ${longTime(provenTime)}` : 'Действительна',
        verdict === 'broken' ? 'Недействительна' : 'Не проверена',
      ]}
      reason={reason}
      onOpen={onOpen}
    />
  );
}
