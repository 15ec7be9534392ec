import { timestampOf } from '../shared/text/timestampOf';
import type { ErrorMsg } from '../types/errors';

/** An error record of this moment. */
export const failure = (record: ErrorMsg): ErrorMsg => ({ ...record, timestamp: timestampOf() });

/** The message of anything that was thrown. */
export function messageOf(error: unknown): string {
  if (typeof error === 'object' && error !== null && 'message' in error) return String(error.message);
  return isErrorMsg(error) ? (error.text ?? error.title ?? '') : String(error);
}

export function isErrorMsg(value: unknown): value is ErrorMsg {
  return (
    typeof value === 'object' &&
    value !== null &&
    !(value instanceof Error) &&
    (typeof (value as ErrorMsg).title === 'string' || typeof (value as ErrorMsg).text === 'string')
  );
}

/**
 * Turns what was thrown into a record, once: what is a record already passes unchanged.
 * The text becomes the failing function, ": " and the message.
 */
export function asErrorMsg(error: unknown, functionName: string, record: ErrorMsg): ErrorMsg {
  if (isErrorMsg(error)) return error;
  const message = messageOf(error);
  return failure({ ...record, text: functionName ? `${functionName}: ${message}` : message });
}
