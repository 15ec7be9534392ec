import { type FocusEvent, useState } from 'react';
import { type ConnectionErrors, type ConnectionValues, errorsOf, trimmed } from './connectionForm';

type Name = keyof ConnectionValues;

/** What is typed of a connection, and what is wrong with it: told when a field is left, until it is changed. */
export function useConnectionForm(begun: ConnectionValues) {
  const [values, setValues] = useState(begun);
  const [errors, setErrors] = useState<ConnectionErrors>({});
  return {
    values,
    errors,
    setErrors,
    /** Gives what the form holds now. */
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
    /** Gives the values when all is right with these. */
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
