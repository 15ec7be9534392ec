/** Milliseconds. */
export const ONE_HOUR = 3_600_000;
export const ONE_DAY = 24 * ONE_HOUR;
