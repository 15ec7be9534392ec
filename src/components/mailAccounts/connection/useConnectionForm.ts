import { type FocusEvent, useState } from 'react';
import { type ConnectionErrors, type ConnectionValues, errorsOf, trimmed } from './connectionForm';

type Name = keyof ConnectionValues;

/** State of the form for a connection. A field shows its error after the user leaves it, until they change it. */
export function useConnectionForm(begun: ConnectionValues) {
  const [values, setValues] = useState(begun);
  const [errors, setErrors] = useState<ConnectionErrors>({});
  return {
    values,
    errors,
    setErrors,
    /** Changes some values, removes their errors, and returns all values. */
    change(changes: Partial<ConnectionValues>): ConnectionValues {
      const next = { ...values, ...changes };
      const others = Object.entries(errors).filter(([name]) => !(name in changes));
      setValues(next);
      setErrors(Object.fromEntries(others));
      return next;
    },
    leaveField({ target }: FocusEvent<HTMLElement, Element>): void {
      const name = (target as HTMLInputElement).name as Name;
      if (!(name in values)) return;
      const whole = trimmed(values);
      setValues(whole);
      setErrors({ ...errors, ...errorsOf(whole, [name]) });
    },
    /** Shows the errors of the given fields. Returns all values if there are none. */
    check(names: readonly Name[]): ConnectionValues | undefined {
      const whole = trimmed(values);
      const found = errorsOf(whole, names);
      setValues(whole);
      setErrors(found);
      return Object.keys(found).length === 0 ? whole : undefined;
    },
    reset(next: ConnectionValues): void {
      setValues(next);
      setErrors({});
    },
  };
}
