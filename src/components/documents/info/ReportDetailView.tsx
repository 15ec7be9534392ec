/*
 * Renders the one detail that is open in a report: a signature, time stamps, an OCSP responder or
 * a certificate. `ReportDetailView` selects the view by `detail.kind`. Most of them begin with a
 * verdict box and go on with `CertificateSections`, which shows the owner and the properties of
 * the certificate concerned. Certificates in the chains can be opened in turn through
 * `openCertificate`, so the user can move from one detail to another.
 */
import { longTime } from '../../../shared/text/dates';
import type { ReportDetail } from '../../../store/documents/tab/reportDetail';
import type { PkiItem } from '../../../types/pkiItem';
import type { TSPProps } from '../../../types/signatures';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { CertificateChainList } from '../../certificateViews/CertificateChainList';
import { notValidWord } from '../../certificateViews/verdictOf';
import { Facts } from '../../common/panels/Facts';
import { PanelSection } from '../../common/panels/PanelSection';
import { certificateRows, ownerRows } from './certificateRows';
import { ResponderRow, SignatureDetails, TimestampRow } from './SignatureDetails';
import { SignatureRow } from './SignatureOverview';
import { useOpenDetail } from './useReport';
import { VerdictBox, VerdictRow } from './VerdictBox';

/** Detail that the user has opened in the report, such as a certificate. It is shown instead of the report. */
export function ReportDetailView({ detail }: { readonly detail: ReportDetail }) {
  const { openCertificate } = useOpenDetail();
  // Each case narrows `detail` to the fields of its kind and returns. There is no default, so a
  // kind without a case would show nothing.
  switch (detail.kind) {
    case 'signature':
      return (
        <>
          <PanelSection title="Подпись">
            <VerdictBox>
              <SignatureRow sign={detail.signature} />
            </VerdictBox>
          </PanelSection>
          <SignatureDetails sign={detail.signature} />
        </>
      );
    // The detail holds a list, and each stamp gets its full set of sections, one below the other.
    case 'stamps':
      return detail.stamps.map((stamp, index) => <TimestampPropertiesView key={index} stamp={stamp} />);
    case 'responder': {
      // `certificates` is optional in the response. The empty default makes the length test work
      // and leaves out the chain.
      const { cert, signatureAlgorithmOid, certificates = [] } = detail.response;
      // The sections receive the algorithm of the signature on the response, which replaces the
      // one of the certificate itself.
      return (
        <>
          <PanelSection title="Сертификат службы OCSP">
            <VerdictBox>
              <ResponderRow response={detail.response} />
            </VerdictBox>
          </PanelSection>
          <CertificateSections certificate={cert} digestOid={signatureAlgorithmOid ?? ''} />
          {certificates.length > 0 && <CertificateChainList chain={certificates} onOpen={openCertificate} />}
        </>
      );
    }
    case 'certificate': {
      // The chain comes with the detail and is not derived from the certificate. The hash passed
      // as `shown` tells the list which member is already open.
      const { certificate, chain } = detail;
      // A certificate without a status is treated as not valid. The word for that case comes from
      // `notValidWord`, which gets the whole certificate.
      const { category, status = false, isUnproven, reason } = certificate;
      return (
        <>
          <PanelSection title="Сертификат">
            <VerdictBox>
              <VerdictRow
                picture={
                  <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} />
                }
                name={certificate.subjectFriendlyName}
                isValid={status}
                words={['Действителен', notValidWord(certificate)]}
                reason={reason}
              />
            </VerdictBox>
          </PanelSection>
          <CertificateSections certificate={certificate} />
          <CertificateChainList chain={chain} shown={certificate.hash} onOpen={openCertificate} />
        </>
      );
    }
  }
}

function TimestampPropertiesView({ stamp }: { readonly stamp: TSPProps }) {
  // The certificate of the service can be missing. Then a fallback text stands in for its name,
  // and the sections below receive undefined.
  const { TSACertificate, TSACertIsValid } = stamp;
  // Two verdicts are shown separately: `TimestampRow` gives that of the stamp, and
  // `TSACertIsValid` that of the service's certificate. If the latter is false, the word is "Не
  // проверена" for an unproven certificate and "Недействительна" otherwise.
  return (
    <>
      <PanelSection title="Свойства штампа времени">
        <VerdictBox sx={{ mb: 1.5 }}>
          <TimestampRow stamp={stamp} />
        </VerdictBox>
        <Facts
          rows={[
            ['Серийный номер', stamp.SerialNumber],
            ['Время формирования', longTime(stamp.Time)],
            ['Идентификатор политики', stamp.PolicyID],
          ]}
        />
      </PanelSection>
      <PanelSection title="Cертификат службы штампов">
        <VerdictBox>
          <VerdictRow
            picture={
              <CertificateCategoryIcon status={TSACertIsValid} isUnproven={TSACertificate?.isUnproven} />
            }
            name={TSACertificate?.subjectFriendlyName ?? 'Сертификат не найден'}
            isValid={TSACertIsValid}
            isUnproven={TSACertificate?.isUnproven}
            words={['Действительна', TSACertificate?.isUnproven ? 'Не проверена' : 'Недействительна']}
            reason={TSACertificate?.reason}
          />
        </VerdictBox>
      </PanelSection>
      <CertificateSections certificate={TSACertificate} digestOid={stamp.DataHashAlgOID} />
    </>
  );
}

/**
 * `certificate` has no question mark, so callers have to pass it even when it is undefined.
 */
interface CertificateSectionsProps {
  readonly certificate: PkiItem | undefined;
  /** OID of the digest algorithm to show. By default, that of the signature on the certificate itself. */
  readonly digestOid?: string;
}

/**
 * Used for the stamp service, the OCSP responder and an opened certificate. Only the last passes
 * no `digestOid` and so gets the default.
 */
const CertificateSections = ({ certificate, digestOid }: CertificateSectionsProps) => (
  <>
    <PanelSection title="Владелец">
      <Facts rows={ownerRows(certificate)} />
    </PanelSection>
    <PanelSection title="Сертификат">
      <Facts rows={certificateRows(certificate, digestOid)} />
    </PanelSection>
  </>
);
