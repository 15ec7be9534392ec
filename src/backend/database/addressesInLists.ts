import { getEmail } from '../../shared/addresses';

/** Whom two stored lists of people name, however they call them. Queries know it as `addresses_in`. */
export const addressesInLists = (to: unknown, cc: unknown): string =>
  [to, cc]
    .flatMap((list) => String(list ?? '').split(', '))
    .map((entry) => getEmail(entry).toLowerCase())
    .filter(Boolean)
    .sort()
    .join(' ');
