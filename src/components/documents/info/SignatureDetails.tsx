/*
 * Shows everything known about one signature below its verdict: time stamps, certificate chain,
 * and folded sections for the signature, the signer and the OCSP response. Data flows down from a
 * single `sign` object, and each optional part is left out or shown empty if it is missing.
 * `TimestampRow` and `ResponderRow` are also used by the view of an opened detail. Here they get
 * an `onOpen` that leads to that detail, there they serve as its heading.
 */
import { longTime, shortDate, shortTime } from '../../../shared/text/dates';
import { getSignFormat } from '../../../shared/certificates/getSignFormat';
import { signingTimeInWords } from '../../../shared/certificates/signingTimeInWords';
import { timestampVerdict } from '../../../shared/certificates/timestampVerdict';
import { isSignatureWrong, isVerdictAwaited } from '../../../store/documents/signatureVerdict';
import type { RowSignProps } from '../../../types/documents';
import type { PkiItem } from '../../../types/pkiItem';
import type { OCSPProps, TSPProps } from '../../../types/signatures';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { CertificateChainList } from '../../certificateViews/CertificateChainList';
import { notValidWord } from '../../certificateViews/verdictOf';
import { Facts } from '../../common/panels/Facts';
import { PanelSection } from '../../common/panels/PanelSection';
import { algorithmName, certificateRows, ownerRows } from './certificateRows';
import { FoldedFacts, FoldedSections } from './FoldedFacts';
import { timestampKindName } from './timestampKindName';
import { useOpenDetail } from './useReport';
import { VerdictBox, VerdictRow } from './VerdictBox';

/**
 * The valid word comes first, as in the `words` of `VerdictRow`. `OcspResponseView` relies on this
 * order when it picks a word by index.
 */
const OF_CERTIFICATE = ['Действителен', 'Недействителен'] as const;

/** Details of one signature. Time stamps and the certificate chain are always shown, all other sections are folded at first. */
export function SignatureDetails({ sign }: { readonly sign: RowSignProps }) {
  const { openCertificate } = useOpenDetail();
  // `certs` runs from the signer's certificate at index 0 to the root at the end. With three
  // certificates and the verdict still awaited, `chainOf` clears the status of 0 and 1 and keeps
  // that of 2.
  const { certs = [], timestamps = [], ocsp } = sign;
  // Undefined for a signature without certificates, so the sections below read it with optional
  // chaining.
  const [certificate] = certs;
  const format = getSignFormat(sign);
  // For XMLDsig no signing time is shown. In the summary the time becomes `false` and is filtered
  // out, which leaves the format alone without a comma, and in the facts the row is dropped.
  const isXml = sign.signFormat === 'XMLDsig';
  return (
    <>
      {timestamps.length > 0 && <TimestampListView timestamps={timestamps} />}
      {certs.length > 0 && <CertificateChainList chain={chainOf(sign)} onOpen={openCertificate} />}
      <FoldedSections>
        <FoldedFacts
          title="Свойства подписи"
          summary={[format, !isXml && signingTimeInWords(sign.signingTime, certificate, shortTime)]
            .filter(Boolean)
            .join(', ')}
        >
          <Facts
            rows={[
              ...(isXml ? [] : [['Поставлена', signingTimeInWords(sign.signingTime, certificate)] as const]),
              ['Математическая корректность', correctness(sign)],
              ['Стандарт', format],
            ]}
          />
        </FoldedFacts>
        <FoldedFacts
          title="Подписчик"
          summary={certificate?.organizationName || certificate?.subjectFriendlyName}
        >
          <Facts rows={ownerRows(certificate)} />
        </FoldedFacts>
        <FoldedFacts
          title="Сертификат подписчика"
          summary={certificate?.notAfter && `Действителен по ${shortDate(certificate.notAfter)}`}
        >
          <Facts
            rows={[...certificateRows(certificate), ['Издатель', certificate?.issuerFriendlyName ?? '']]}
          />
        </FoldedFacts>
        {ocsp?.certStatus !== undefined && <OcspResponseView response={ocsp} />}
      </FoldedSections>
    </>
  );
}

function correctness(sign: RowSignProps): string {
  // A valid signature is settled here. The next line separates a signature that is really wrong
  // from one without a result, so that a missing check is not reported as a failure.
  if (sign.isValidSign) return 'Верна';
  return isSignatureWrong(sign) ? 'Не верна' : 'Не проверена';
}

/** While the revocation check is running, only the root has a final status, so the other certificates are shown without one. */
const chainOf = (sign: RowSignProps): readonly PkiItem[] =>
  (sign.certs ?? []).map((member, i, { length }) =>
    isVerdictAwaited(sign) && i < length - 1 ? { ...member, status: undefined } : member,
  );

function TimestampListView({ timestamps }: { readonly timestamps: readonly TSPProps[] }) {
  // Details are opened by the type of the stamp and not by the stamp, so two stamps of the same
  // type lead to the same detail.
  const { openStamps } = useOpenDetail();
  return (
    <PanelSection title="Тип штампа времени">
      <VerdictBox>
        {timestamps.map((stamp, index) => (
          <TimestampRow key={index} stamp={stamp} onOpen={() => openStamps(stamp.Type)} />
        ))}
      </VerdictBox>
    </PanelSection>
  );
}

/**
 * `onOpen` is left out where the stamp is already open.
 */
interface StampRowProps {
  readonly stamp: TSPProps;
  readonly onOpen?: () => void;
}

export function TimestampRow({ stamp, onOpen }: StampRowProps) {
  // The verdict is computed by a shared helper, so the list and the opened detail agree about the
  // same stamp.
  const { isValid, isUnproven, reason } = timestampVerdict(stamp);
  return (
    <VerdictRow
      name={timestampKindName(stamp.Type)}
      isValid={isValid}
      isUnproven={isUnproven}
      words={['Действителен', notValidWord({ isUnproven })]}
      reason={reason}
      onOpen={onOpen}
    />
  );
}

/** Shows what the OCSP response says about the signer's certificate, and who has signed the response. */
function OcspResponseView({ response }: { readonly response: Partial<OCSPProps> }) {
  // The whole response is handed over when the responder is opened, because that detail also needs
  // its algorithm and certificates.
  const { openResponder } = useOpenDetail();
  // This is the status of the signer's certificate, and a missing `SRStatus` counts as not valid.
  // The status of the service's own certificate is `certStatus`, shown by `ResponderRow`, so the
  // two can differ. The word serves both as the folded summary and as the first row.
  const status = OF_CERTIFICATE[response.SRStatus ? 0 : 1];
  return (
    <FoldedFacts title="Ответ службы OCSP" summary={status}>
      <Facts
        rows={[
          ['Статус сертификата подписчика', status],
          ['Статус проверен', longTime(response.thisUpdate)],
          ['Подпись поставлена', longTime(response.producedAt)],
          ['Алгортм подписи OCSP-ответа', algorithmName(response.signatureAlgorithmOid)],
        ]}
      />
      <PanelSection title="Сертификат службы OCSP">
        <VerdictBox>
          <ResponderRow response={response} onOpen={() => openResponder(response)} />
        </VerdictBox>
      </PanelSection>
    </FoldedFacts>
  );
}

/**
 * The response is partial, so each field that the row reads may be missing.
 */
interface ResponderRowProps {
  readonly response: Partial<OCSPProps>;
  readonly onOpen?: () => void;
}

/**
 * `SignatureDetails` shows no OCSP section at all while `certStatus` is undefined. In other places
 * the default makes a missing status count as invalid, and a missing certificate gets a fallback
 * name.
 */
export const ResponderRow = ({ response: { cert, certStatus = false }, onOpen }: ResponderRowProps) => (
  <VerdictRow
    picture={<CertificateCategoryIcon status={certStatus} />}
    name={cert?.subjectFriendlyName ?? 'Сертификат не найден'}
    isValid={certStatus}
    words={OF_CERTIFICATE}
    reason={cert?.reason}
    onOpen={onOpen}
  />
);
