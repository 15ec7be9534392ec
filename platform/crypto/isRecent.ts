/** Whether `time` is less than `ms` ago. False for times far in the future, as after the clock was set back. */
export const isRecent = (time: number, ms: number): boolean => Math.abs(Date.now() - time) < ms;
