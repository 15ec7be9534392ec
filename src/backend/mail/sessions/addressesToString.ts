/** Joins the addresses of a letter in the form in which the database stores them. */
export const addressesToString = (addresses?: readonly string[]): string =>
  (addresses ?? []).reduce((text, address) => (text ? `${text}, ${address}` : address), '');
