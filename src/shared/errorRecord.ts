import dayjs from 'dayjs';
import type { ErrorMsg } from '../types/errors';

export const timestampOf = (moment: Date | number | string = new Date()): string =>
  dayjs(moment).format('YYYY-MM-DD HH:mm:ss');

/** What a caught value says: the message of an exception, the text of a record that was thrown. */
export function messageOf(cause: unknown): string {
  if (typeof cause === 'string') return cause;
  if (typeof cause !== 'object' || cause === null) return String(cause);
  const { message, text, title } = cause as Record<string, unknown>;
  const said = [message, text, title].find((value) => typeof value === 'string' && value !== '');
  return typeof said === 'string' ? said : JSON.stringify(cause);
}

interface Failure {
  /** Russian text for the user. */
  readonly title: string;
  /** The function that failed; stands before the message. */
  readonly where?: string;
  readonly cause: unknown;
  readonly service?: string;
  readonly operation?: string;
}

/** The one record a failure becomes where its meaning is known. */
export function errorRecord({ title, where, cause, service, operation }: Failure): ErrorMsg {
  return {
    title,
    text: where ? `${where}: ${messageOf(cause)}` : messageOf(cause),
    timestamp: timestampOf(),
    ...(service !== undefined && { service }),
    ...(operation !== undefined && { operation }),
  };
}
