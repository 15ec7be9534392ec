/*
 * Prints the outcome for one certificate: the verdict, its names, number and algorithms, its
 * extended key usages, and then the chain. The verdict on the chain is worked out here from the
 * chain items, apart from the status of the certificate itself. The shared line components receive
 * the certificate as a whole object, and the same ones serve the shorter entries of the chain.
 */
import { Text } from '@react-pdf/renderer';
import { ExtendedKeyUsage, OIDs } from '../../../constants/certificateNames';
import {
  BAD,
  GOOD,
  Issuer,
  Line,
  SerialNumber,
  StatusLine,
  Subject,
  Subtitle,
  Thumbprint,
  Validity,
  negatedUnless,
} from './reportLines';
import type { ReportedCertificate } from './reportContents';

export function CertificateReportSection({ certificate }: { readonly certificate: ReportedCertificate }) {
  // A missing status counts as not valid. Of `key` only the presence is printed.
  const { status = false, chain = [], eku = [], key, publicKeyAlgorithm, signatureAlgorithm } = certificate;
  // Takes precedence over both verdict texts below, so an unproven certificate is called "не
  // проверен" and not invalid.
  const { isUnproven } = certificate;
  // `every` is true for an empty list, so without the length check a certificate with `chain: []`
  // would be reported with a valid chain.
  const isChainValid = chain.length > 0 && chain.every((item) => item.status);
  return (
    <>
      <StatusLine isValid={status} reason={certificate.reason}>
        {`Сертификат ${isUnproven ? 'не проверен' : negatedUnless(status, 'действителен')}`}
      </StatusLine>
      <Issuer certificate={certificate} />
      <Subject certificate={certificate} />
      <SerialNumber certificate={certificate} />
      <Thumbprint certificate={certificate} />
      <Line label="Алгоритм подписи ">{OIDs[signatureAlgorithm ?? '']}</Line>
      <Line label="Алгоритм открытого ключа ">{OIDs[publicKeyAlgorithm ?? '']}</Line>
      <Validity certificate={certificate} />
      <Line label="Ссылка на ключ ">{key ? 'Есть' : 'Нет'}</Line>
      <Line label="Назначение/EKU " />
      {eku.map((oid, place) => (
        <Line key={place} label={`${oid} `}>
          {ExtendedKeyUsage[oid]}
        </Line>
      ))}
      <Subtitle>
        {'Цепочка сертификации '}
        <Text style={{ color: isChainValid ? GOOD : BAD }}>
          {isUnproven ? 'не проверена' : negatedUnless(isChainValid, 'действительна')}
        </Text>
      </Subtitle>
      {chain.map((item, index) => (
        <Chained key={index} number={index} certificate={item} />
      ))}
    </>
  );
}

const Chained = ({
  number,
  certificate,
}: {
  /**
   * Index in the chain, counted from zero: the first item is printed as "#0: ".
   */
  readonly number: number;
  readonly certificate: ReportedCertificate;
}) => (
  <>
    <Text style={{ marginTop: 4 }} minPresenceAhead={30}>{`#${number}: `}</Text>
    <Issuer certificate={certificate} />
    <Subject certificate={certificate} />
    <Validity certificate={certificate} />
    <Thumbprint certificate={certificate} />
  </>
);
