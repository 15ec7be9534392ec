import { Text, View } from '@react-pdf/renderer';
import type { JournalEntry } from '../../../types/journal';
import { Line, timeOf } from './reportLines';

export const JournalReportSection = ({ entries }: { readonly entries: readonly JournalEntry[] }) =>
  entries.map((entry, index) => (
    <View key={index} style={{ marginTop: 8 }}>
      <View style={{ flexDirection: 'row', marginLeft: -44 }} wrap={false}>
        <Text style={{ width: 44, paddingRight: 4, textAlign: 'right' }}>{`${index + 1}.`}</Text>
        <Line label="Уровень ">{entry.level}</Line>
      </View>
      <Line label="Дата и время ">{timeOf(entry.timestamp)}</Line>
      <Line label="Приложение ">{entry.service}</Line>
      <Line label="Операция ">{entry.operation}</Line>
      <Line label="Событие ">{entry.title}</Line>
      <Line label="Описание ">{entry.text}</Line>
    </View>
  ));
