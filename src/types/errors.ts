import type { Section } from '../constants/sections';

/** Record of a failure or of a completed operation, for a notice in the window, for the journal, or for both. */
export interface ErrorMsg {
  /** Russian text for the user. */
  readonly title?: string;
  /** Details. For a failure, usually the name of the failing function, ": " and the error message. */
  readonly text?: string;
  /** Local time, "YYYY-MM-DD HH:mm:ss". */
  readonly timestamp?: string;
  readonly service?: Section;
  readonly operation?: string;
  /** Subject of the certificate that was used. */
  readonly certificate?: string;
}

/** Section of the program and operation that a record belongs to. */
export type ErrorContext = Pick<ErrorMsg, 'service' | 'operation'>;

/** Result of a request that reports failures instead of rejecting. It may contain both data and errors. */
export interface ServiceResult<T> {
  data?: T;
  errorMsgs?: ErrorMsg[];
}
