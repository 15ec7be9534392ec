import { StyleSheet, Text, View } from '@react-pdf/renderer';
import { Children, type ReactNode } from 'react';
import theme from '../../../constants/theme.json';
import { longTime } from '../../../shared/text/dates';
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

/** File names, subjects and the like are strangers' words: with lines of their own they would speak for the program. */
export const inOneLine = (text: string): string =>
  text.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').replace(/\s{2,}/g, ' ');

const MOST_LETTERS = 100;

/** Something that a signature names, in a sentence. */
export const quoted = (name: string): string =>
  `"${name.length > MOST_LETTERS ? `${name.slice(0, MOST_LETTERS)}…` : name}"`;

/** Distinguished names come with the most general part last. */
const nameOf = (lines = ''): string => lines.split(/\r?\n/).filter(Boolean).reverse().join(', ');

interface LineProps {
  readonly label: string;
  readonly children?: ReactNode;
  /** The program's own text, which may have several lines. */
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
    {!isValid && reason && <Text style={styles.value}>{inOneLine(reason)}</Text>}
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
