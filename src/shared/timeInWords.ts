import type { Moment } from '../types/fileInfo';

/** "5 марта 2024 г. в 09:07", local time; empty without one. */
export const timeInWords = (moment: Moment | undefined): string =>
  moment
    ? new Date(moment).toLocaleString('ru-RU', {
        day: 'numeric',
        month: 'long',
        year: 'numeric',
        hour: 'numeric',
        minute: 'numeric',
      })
    : '';
