/** All constants in this file are in milliseconds. */
export const ONE_SECOND = 1000;
export const ONE_MINUTE = 60_000;
export const ONE_HOUR = 3_600_000;
export const ONE_DAY = 24 * ONE_HOUR;

/** Delay before a CA that could not be reached is asked again. */
export const CA_RETRY_DELAY = ONE_MINUTE;

/** Maximum age of a verdict. Older ones are checked again, because the certificate may have been revoked since. */
export const VERDICT_MAX_AGE = 5 * ONE_HOUR;
