import { isNumberField } from '../../../shared/certificates/ownerFieldError';
import { withoutSeparators } from './dropSeparators';
import { namesOfFields, type Typed } from './requestForm';

const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null;

/**
 * Returns the owner's data from an XML file, keyed like the fields of the form. Entries without a valid OID or without a text are
 * skipped.
 */
export function ownerData(person: unknown): Typed<string> {
  const entries = isRecord(person) ? Object.values(person).flat() : [];
  const fields = entries.flatMap((entry) => {
    if (!isRecord(entry) || typeof entry.Oid !== 'string') return [];
    const oid = entry.Oid.trim();
    const { DefaultValue: value } = entry;
    if (!/^\d+(\.\d+)+$/.test(oid) || typeof value !== 'string') return [];
    return [{ oid, value: isNumberField(oid) ? withoutSeparators(value) : value.trim() }];
  });
  const names = namesOfFields(fields.map(({ oid }) => oid));
  return Object.fromEntries(fields.map(({ value }, place) => [names[place]!, value]));
}
