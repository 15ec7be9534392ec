import { StyleSheet, Text, View } from '@react-pdf/renderer';
import type { ReactNode } from 'react';
import theme from '../../../constants/theme.json';
import { longTime } from '../../../shared/dates';
import type { Moment } from '../../../types/fileInfo';
import type { PkiItem } from '../../../types/pkiItem';
import { ReportStatusMark } from './ReportStatusMark';

const { error, success, text } = theme.palette;
export const GOOD = success.main;
export const BAD = error.main;

const styles = StyleSheet.create({
  line: { color: text.primary },
  value: { color: text.secondary },
  subtitle: { marginTop: 8, fontSize: 13, lineHeight: 1.5, color: text.primary },
  status: { flexDirection: 'row', alignItems: 'center', gap: 6, marginTop: 8, fontSize: 14, lineHeight: 1.5 },
});

/** "не" stands directly before the word. */
export const verdict = (isValid: boolean | undefined, word: string): string => (isValid ? word : `не${word}`);

export const NO_DATA = 'нет данных';
export const timeOf = (moment: Moment | undefined): string => longTime(moment) || NO_DATA;

/** Distinguished names come with the most general part last. */
const nameOf = (lines = ''): string => lines.split(/\r?\n/).filter(Boolean).reverse().join(', ');

export const Line = ({ label, children }: { readonly label: string; readonly children?: ReactNode }) => (
  <Text style={styles.line}>
    {label}
    <Text style={styles.value}>{children}</Text>
  </Text>
);

export const Subtitle = ({ children }: { readonly children: ReactNode }) => (
  <Text style={styles.subtitle} minPresenceAhead={30}>
    {children}
  </Text>
);

interface StatusLineProps {
  readonly isValid: boolean;
  /** Why not. */
  readonly reason?: string;
  readonly children: ReactNode;
}

export const StatusLine = ({ isValid, reason, children }: StatusLineProps) => (
  <>
    <View style={[styles.status, { color: isValid ? GOOD : BAD }]} minPresenceAhead={30} wrap={false}>
      <ReportStatusMark isValid={isValid} />
      <Text style={{ flex: 1 }}>{children}</Text>
    </View>
    {!isValid && reason && <Text style={styles.value}>{reason}</Text>}
  </>
);

/** A certificate's own `key` must not become one of the view: it is never spread. */
interface CertificateLineProps {
  readonly certificate: PkiItem;
  readonly label?: string;
}

export const Validity = ({ certificate: { notBefore, notAfter } }: CertificateLineProps) => (
  <Line label="Действителен с ">{`${timeOf(notBefore)} по ${timeOf(notAfter)}`}</Line>
);

export const Issuer = ({ certificate, label = 'Издатель ' }: CertificateLineProps) => (
  <Line label={label}>{nameOf(certificate.issuerName)}</Line>
);

export const Subject = ({ certificate, label = 'Субъект ' }: CertificateLineProps) => (
  <Line label={label}>{nameOf(certificate.subjectName)}</Line>
);

export const SerialNumber = ({ certificate }: CertificateLineProps) => (
  <Line label="Серийный номер ">{certificate.serial}</Line>
);

export const Thumbprint = ({ certificate }: CertificateLineProps) => (
  <Line label="Отпечаток SHA1 ">{certificate.hash}</Line>
);

/** The certificate of whoever has signed. */
export const SignerCertificate = ({ certificate = {} }: Partial<CertificateLineProps>) => (
  <>
    <Subject label="Владелец сертификата " certificate={certificate} />
    <Issuer label=" Издатель сертификата " certificate={certificate} />
    <Validity certificate={certificate} />
    <SerialNumber certificate={certificate} />
    <Thumbprint certificate={certificate} />
  </>
);
