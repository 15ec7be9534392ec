/** Also false for a time far ahead, as after the computer's clock was set back. */
export const isRecent = (time: number, ms: number): boolean => Math.abs(Date.now() - time) < ms;
