/** Milliseconds. */
export const ONE_SECOND = 1000;
export const ONE_MINUTE = 60_000;
export const ONE_HOUR = 3_600_000;
export const ONE_DAY = 24 * ONE_HOUR;

/** An authority that was out of reach is asked again after this. */
export const ASK_AGAIN_AFTER = ONE_MINUTE;

/** Nobody relies on what was said of a signature longer ago: its signer may have been revoked. */
export const VERDICTS_HOLD = 5 * ONE_HOUR;
