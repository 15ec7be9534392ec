/** How long a dialog or page that opens by itself ignores clicks, because they were meant for what it covers. */
export const EARLY_CLICK_MS = 500;
