import dayjs from 'dayjs';

/** Local time, now unless another is given, as journal and notices show it: later means greater. */
export const timestampOf = (time?: number | string | Date): string =>
  dayjs(time).format('YYYY-MM-DD HH:mm:ss');
