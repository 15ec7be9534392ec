import { useState } from 'react';

/** What is wrong, by field. An empty text marks a field that shows by itself what is wrong. */
export type FormErrors = Readonly<Record<string, string>>;

/** Faults are shown in fields that the user has changed, and everywhere once he has tried to save. */
/** `begun` are fields that show their faults from the beginning. */
export function useShownErrors(errors: FormErrors, begun: readonly string[] = []) {
  const [touched, setTouched] = useState<ReadonlySet<string>>(() => new Set(begun));
  const touch = (...fields: readonly string[]): void =>
    setTouched((before) => new Set([...before, ...fields]));
  const shown: FormErrors = Object.fromEntries(
    Object.entries(errors).filter(([field]) => touched.has(field)),
  );
  return { shown, touch };
}
