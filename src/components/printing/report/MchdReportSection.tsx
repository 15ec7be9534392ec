/*
 * Prints a power of attorney under its own heading: first the results for signatures kept in
 * separate files, then one block for each element that `mchdBlocks` returns.
 */
import { Text, View } from '@react-pdf/renderer';
import { mchdBlocks } from './mchdBlocks';
import type { ReportDocumentProps } from './reportContents';
import { Line } from './reportLines';
import { titleStyle } from './ReportTitle';
import { SignatureReportSection } from './SignatureReportSection';

/**
 * A row with an empty label is printed as its bare value, without ": ". That is the case for the
 * text of an element, and for an attribute that the schema does not describe.
 */
export const MchdReportSection = ({ MCHD, signs = [] }: NonNullable<ReportDocumentProps['MCHDParams']>) => (
  <>
    <Text style={[titleStyle, { marginTop: 12 }]} minPresenceAhead={40}>
      Сведения о машиночитаемой доверенности
    </Text>
    {signs.map((sign, index) => (
      <SignatureReportSection key={index} file={sign} />
    ))}
    {mchdBlocks(MCHD).map(({ title, rows }, index) => (
      <View key={index}>
        <Text style={{ marginTop: 8, fontSize: 14, lineHeight: 1.5 }} minPresenceAhead={20}>
          {title}
        </Text>
        {rows.map(([label, value], place) => (
          <Line key={place} label={label ? `${label}: ` : ''}>
            {value}
          </Line>
        ))}
      </View>
    ))}
  </>
);
