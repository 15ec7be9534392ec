import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg, isErrorMsg } from '../../failure';

/** Puts the name of a function before the error text, so that the journal shows the path of calls. */
export const prefixError = (error: unknown, functionName: string, title?: string): ErrorMsg =>
  isErrorMsg(error)
    ? { ...error, text: `${functionName}: ${error.text ?? ''}` }
    : asErrorMsg(error, functionName, { title });
