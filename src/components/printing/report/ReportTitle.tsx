/*
 * Chooses the title of the report from the contents it is given and adds the time of printing.
 */
import { Text } from '@react-pdf/renderer';
import { longTime } from '../../../shared/text/dates';
import { isAnySignExtension } from '../../../shared/files/extensions';
import { Line } from './reportLines';
import type { ReportDocumentProps } from './reportContents';

export const titleStyle = { fontSize: 18, lineHeight: 1.5 };

export function ReportTitle({ selectedFile, selectedMessage, sortedEntries }: ReportDocumentProps) {
  const now = longTime(new Date());
  if (selectedFile || selectedMessage) {
    // A letter is reported as a signature check whatever else is set. For a file the extension
    // decides.
    const isOfSignature = selectedMessage !== undefined || isAnySignExtension(selectedFile?.extname);
    return (
      <>
        <Text style={titleStyle}>
          {`Отчёт о проверке${isOfSignature ? ' электронной подписи' : ' сертификата'}`}
        </Text>
        <Line label="Отчет сформирован ">{now}</Line>
      </>
    );
  }
  // An empty journal gets no title.
  if (sortedEntries?.length) {
    return (
      <>
        <Text style={titleStyle}>Журнал событий</Text>
        <Line label="События сформированы на печать ">{now}</Line>
      </>
    );
  }
  // A certificate or a power of attorney alone has no title here. `MchdReportSection` prints its
  // own heading in the same style.
  return null;
}
