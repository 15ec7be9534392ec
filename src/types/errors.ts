import type { Section } from '../constants/sections';

/** What went wrong, or what was done, as the user reads it; travels between processes and stands in the journal. */
export interface ErrorMsg {
  /** Russian text for the user. */
  readonly title?: string;
  /** The failing function, ": " and the message. */
  readonly text?: string;
  /** Local time, "YYYY-MM-DD HH:mm:ss". */
  readonly timestamp?: string;
  readonly service?: Section;
  readonly operation?: string;
  /** Subject of the certificate that took part. */
  readonly certificate?: string;
}

/** What a failure's record is filed under. */
export type Pointer = Pick<ErrorMsg, 'service' | 'operation'>;

/** What service functions and the main process's handlers answer with. */
export interface ServiceResult<T> {
  data?: T;
  errorMsgs?: ErrorMsg[];
}
