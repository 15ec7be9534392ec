import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

/** Tells computers apart that have one name, as their system came with it. Empty where the system has no such number. */
export const MACHINE = ((): string => {
  try {
    return createHash('sha256').update(readFileSync('/etc/machine-id')).digest('hex').slice(0, 12);
  } catch {
    return '';
  }
})();
