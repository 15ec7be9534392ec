import { StyleSheet, Text, View } from '@react-pdf/renderer';
import type { JournalEntry } from '../../../types/journal';
import { Line, timeOf } from './reportLines';

const styles = StyleSheet.create({
  entry: { marginTop: 8 },
  // The first line of an entry, with its number in the left margin. The other lines are not part of this row, because a row
  // cannot continue on the next page.
  first: { flexDirection: 'row', marginLeft: -44 },
  number: { width: 44, paddingRight: 4, textAlign: 'right' },
});

export const JournalReportSection = ({ entries }: { readonly entries: readonly JournalEntry[] }) =>
  entries.map((entry, index) => (
    <View key={index} style={styles.entry}>
      <View style={styles.first} wrap={false}>
        <Text style={styles.number}>{`${index + 1}.`}</Text>
        <Line label="Уровень ">{entry.level}</Line>
      </View>
      <Line label="Дата и время ">{timeOf(entry.timestamp)}</Line>
      <Line label="Приложение ">{entry.service}</Line>
      <Line label="Операция ">{entry.operation}</Line>
      <Line label="Событие ">{entry.title}</Line>
      <Line label="Описание " isOwnText>
        {entry.text}
      </Line>
    </View>
  ));
