/** A letter's addresses as they are stored. */
export const addressesToString = (addresses?: readonly string[]): string =>
  (addresses ?? []).reduce((text, address) => (text ? `${text}, ${address}` : address), '');
