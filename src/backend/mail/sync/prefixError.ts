import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg, isErrorMsg } from '../../failure';

/** A failure on its way to the journal: its text begins with the functions that it has come through. */
export const prefixError = (error: unknown, functionName: string, title?: string): ErrorMsg =>
  isErrorMsg(error)
    ? { ...error, text: `${functionName}: ${error.text ?? ''}` }
    : asErrorMsg(error, functionName, { title });
