import { timestampOf } from '../shared/text/timestampOf';
import type { ErrorMsg } from '../types/errors';

/** Adds the current time to an error record. */
export const failure = (record: ErrorMsg): ErrorMsg => ({ ...record, timestamp: timestampOf() });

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

/** Turns a thrown value into an error record with the text "functionName: message". An error record is returned unchanged. */
export function asErrorMsg(error: unknown, functionName: string, record: ErrorMsg): ErrorMsg {
  if (isErrorMsg(error)) return error;
  const message = messageOf(error);
  return failure({ ...record, text: functionName ? `${functionName}: ${message}` : message });
}
