import { StyleSheet, Text, View } from '@react-pdf/renderer';
import { Children, type ReactNode } from 'react';
import theme from '../../../constants/theme.json';
import { longTime } from '../../../shared/text/dates';
import type { DateOrIso } from '../../../types/fileInfo';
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

/** Returns the word, with the prefix "не" if the result is not valid. */
export const negatedUnless = (isValid: boolean | undefined, word: string): string =>
  isValid ? word : `не${word}`;

export const NO_DATA = 'нет данных';
export const timeOf = (moment: DateOrIso | undefined): string => longTime(moment) || NO_DATA;

/** Removes line breaks from texts of third parties, such as file names and subjects, which could imitate lines of the report. */
export const inOneLine = (text: string): string =>
  text.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').replace(/\s{2,}/g, ' ');

const MOST_LETTERS = 100;

/** Quotes a name from a signature, and cuts it if it is very long. */
export const quoted = (name: string): string =>
  `"${name.length > MOST_LETTERS ? `${name.slice(0, MOST_LETTERS)}…` : name}"`;

/** Joins the lines of a distinguished name in reverse order: the lines "CN=Anna" and "C=RU" become "C=RU, CN=Anna". */
const nameOf = (lines = ''): string => lines.split(/\r?\n/).filter(Boolean).reverse().join(', ');

interface LineProps {
  readonly label: string;
  readonly children?: ReactNode;
  /** The text comes from the program itself, so it may have several lines. */
  readonly isOwnText?: boolean;
}

export const Line = ({ label, children, isOwnText }: LineProps) => (
  <Text style={styles.line}>
    {inOneLine(label)}
    <Text style={styles.value}>
      {isOwnText
        ? children
        : Children.map(children, (part) => (typeof part === 'string' ? inOneLine(part) : part))}
    </Text>
  </Text>
);

export const Subtitle = ({ children }: { readonly children: ReactNode }) => (
  <Text style={styles.subtitle} minPresenceAhead={30}>
    {children}
  </Text>
);

interface StatusLineProps {
  readonly isValid: boolean;
  /** Why `isValid` is false. */
  readonly reason?: string;
  readonly children: ReactNode;
}

export const StatusLine = ({ isValid, reason, children }: StatusLineProps) => (
  <>
    <View style={[styles.status, { color: isValid ? GOOD : BAD }]} minPresenceAhead={30} wrap={false}>
      <ReportStatusMark isValid={isValid} />
      <Text style={{ flex: 1 }}>{children}</Text>
    </View>
    {!isValid && reason && <Text style={styles.value}>{inOneLine(reason)}</Text>}
  </>
);

/** Certificates are passed as a whole: if they were spread, their `key` would become the React key. */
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

export const SignerCertificate = ({ certificate = {} }: Partial<CertificateLineProps>) => (
  <>
    <Subject label="Владелец сертификата " certificate={certificate} />
    <Issuer label=" Издатель сертификата " certificate={certificate} />
    <Validity certificate={certificate} />
    <SerialNumber certificate={certificate} />
    <Thumbprint certificate={certificate} />
  </>
);
