/** Dates as ISO texts: they are read back as dates, in any time zone. */
const asText = (value: unknown): string => (value instanceof Date ? value.toISOString() : String(value));

/**
 * The column list and the values of an insert statement. What is absent, null or false is left out: the column then
 * holds its default. The names are those of the program's own records, never a user's input.
 */
export function buildInsertFieldsAndValues(record: object): { fields: string; values: string[] } {
  const chosen = Object.entries(record).filter(
    ([, value]) => value !== undefined && value !== null && value !== false,
  );
  return {
    fields: chosen.map(([name]) => name).join(', '),
    values: chosen.map(([, value]) => asText(value)),
  };
}
