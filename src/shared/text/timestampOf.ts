import dayjs from 'dayjs';

/**
 * Returns a local time, by default the current one, as the journal and notices show it. These texts can be compared: a later time
 * is greater.
 */
export const timestampOf = (time?: number | string | Date): string =>
  dayjs(time).format('YYYY-MM-DD HH:mm:ss');
