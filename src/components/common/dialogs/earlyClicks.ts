/** How long a dialog that opens by itself ignores clicks, because these were meant for what it covers. */
export const EARLY_CLICK_MS = 500;
