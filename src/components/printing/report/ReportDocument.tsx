import { Document, Page, type PageLayoutProps, StyleSheet, Text, View } from '@react-pdf/renderer';
import theme from '../../../constants/theme.json';
import { CertificateReportSection } from './CertificateReportSection';
import { JournalReportSection } from './JournalReportSection';
import { MailSignatureReportSection } from './MailSignatureReportSection';
import { MchdReportSection } from './MchdReportSection';
import type { ReportDocumentProps } from './reportContents';
import { ReportTitle } from './ReportTitle';
import { SignatureReportSection } from './SignatureReportSection';

const styles = StyleSheet.create({
  page: { padding: '28 44 40', fontFamily: 'Inter', color: theme.palette.text.primary },
  head: { flexDirection: 'row', justifyContent: 'space-between', height: 32, fontSize: 12 },
  // Not set on `page`, because the PDF renderer would apply it to the header again on each page.
  body: { fontSize: 10, lineHeight: 1.5, fontFeatureSettings: { calt: 0 } },
});

/** Layout of each page: the header, and below it a part of the report. */
const ReportPage = ({ children, pageNumber, totalPages = 1 }: PageLayoutProps) => (
  <>
    <View style={styles.head}>
      <Text>Кворвекс ГОСТ</Text>
      {totalPages > 1 && <Text>{`страница ${pageNumber} из ${totalPages}`}</Text>}
    </View>
    {children}
  </>
);

/** PDF document for all kinds of reports, with as many A4 pages as needed. */
export function ReportDocument(props: ReportDocumentProps) {
  const { selectedFile, selectedMessage, selectedCert, sortedEntries, MCHDParams } = props;
  return (
    <Document>
      <Page size="A4" style={styles.page} layout={ReportPage}>
        <View style={styles.body}>
          <ReportTitle {...props} />
          {selectedFile && <SignatureReportSection file={selectedFile} />}
          {selectedMessage && <MailSignatureReportSection letter={selectedMessage} />}
          {selectedCert && <CertificateReportSection certificate={selectedCert} />}
          {sortedEntries && <JournalReportSection entries={sortedEntries} />}
          {MCHDParams && <MchdReportSection {...MCHDParams} />}
        </View>
      </Page>
    </Document>
  );
}
