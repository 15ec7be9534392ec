import type { ServiceResult } from '../errors';

export interface ContactWorkerFunctions {
  /** Which columns the table of contacts shows, and how. */
  saveContactsColumnsSettings(columns: readonly unknown[]): ServiceResult<void>;
}
