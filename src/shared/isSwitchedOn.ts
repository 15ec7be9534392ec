/** Reads a stored switch. Earlier versions have stored some switches as texts, in which "0" and "false" mean off. */
export const isSwitchedOn = (value: unknown): boolean => Boolean(value) && value !== '0' && value !== 'false';
