import { Text, View } from '@react-pdf/renderer';
import { mchdBlocks } from './mchdBlocks';
import type { ReportedMchd } from './reportContents';
import { Line } from './reportLines';

export const MchdReportSection = (mchd: ReportedMchd) =>
  mchdBlocks(mchd).map(({ title, rows }, index) => (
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
  ));
