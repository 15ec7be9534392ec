import { causeInWords } from '../../../shared/text/causeInWords';
import type { ConnectionError, ConnectionTestResult } from '../../../types/mailResults';
import type { MailConnectionForm } from '../../../types/mailRequests';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';

export interface ConnectionFailure {
  /** The part of the form that shows the failure. */
  readonly side: 'auth' | 'connect';
  readonly reason?: string;
}

/** Values of `statusError` that the form shows as login failures: no TLS (2), wrong login (5), IMAP switched off (6). */
const LOGIN_STATUSES = [2, 5, 6];

/** Logs in once. A failure is also reported in the tab of `route`. */
export const testConnection =
  (
    route: string,
    connection: MailConnectionForm,
  ): AppThunk<Promise<ConnectionTestResult | ConnectionFailure>> =>
  async (dispatch) => {
    try {
      return await invokeBackend('connectionMailAccount', connection);
    } catch (error) {
      dispatch(notifyFailure(route, error));
      const last = Array.isArray(error) ? (error as ConnectionError[]).at(-1) : undefined;
      return {
        side: LOGIN_STATUSES.includes(last?.statusError ?? 0) ? 'auth' : 'connect',
        reason: last && causeInWords(last),
      };
    }
  };
