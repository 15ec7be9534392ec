import dayjs from 'dayjs';

/** Returns a local time, by default the current one, as the journal and notices show it. Later times are greater texts. */
export const timestampOf = (time?: number | string | Date): string =>
  dayjs(time).format('YYYY-MM-DD HH:mm:ss');
