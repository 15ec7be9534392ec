import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

/** Short id of this computer, to tell it from another one with the same host name. Empty where there is no `/etc/machine-id`. */
export const MACHINE_ID = ((): string => {
  try {
    return createHash('sha256').update(readFileSync('/etc/machine-id')).digest('hex').slice(0, 12);
  } catch {
    return '';
  }
})();
