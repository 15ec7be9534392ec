/*
 * Compares a moment with the current time; an invalid date is not past.
 */
import type { Moment } from '../types/fileInfo';

export const isPast = (moment: Moment): boolean => new Date(moment).getTime() < Date.now();
