/** A switch as earlier versions have stored it, some of them as texts: "0" and "false" are off. */
export const isSwitchedOn = (value: unknown): boolean => Boolean(value) && value !== '0' && value !== 'false';
