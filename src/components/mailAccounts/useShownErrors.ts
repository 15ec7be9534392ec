import { useState } from 'react';

/** Error messages by field. The message is empty if the field itself shows what is wrong. */
export type FormErrors = Readonly<Record<string, string>>;

/**
 * Returns the errors that are shown: those of fields passed to `touch`, because the user has changed them or tried to save.
 * Fields in `begun` show their errors from the beginning.
 */
export function useShownErrors(errors: FormErrors, begun: readonly string[] = []) {
  const [touched, setTouched] = useState<ReadonlySet<string>>(() => new Set(begun));
  const touch = (...fields: readonly string[]): void =>
    setTouched((before) => new Set([...before, ...fields]));
  const shown: FormErrors = Object.fromEntries(
    Object.entries(errors).filter(([field]) => touched.has(field)),
  );
  return { shown, touch };
}
