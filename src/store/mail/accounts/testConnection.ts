import type { ConnectionError, ConnectionTestResult } from '../../../types/mailResults';
import type { MailConnectionForm } from '../../../types/mailRequests';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';

export type ConnectionFailure = 'auth' | 'connect';

/** TLS is missing, the login was refused, or the service has switched IMAP off: the form speaks of the login. */
const LOGIN_STATUSES = [2, 5, 6];

/** Logs in once. What is refused is told in the tab of `route`, and the answer says on which side to look for it. */
export const testConnection =
  (
    route: string,
    connection: MailConnectionForm,
  ): AppThunk<Promise<ConnectionTestResult | ConnectionFailure>> =>
  async (dispatch) => {
    try {
      return await invokeBackend('connectionMailAccount', connection);
    } catch (error) {
      dispatch(tellFailure(route, error));
      const last = Array.isArray(error) ? (error as ConnectionError[]).at(-1) : undefined;
      return LOGIN_STATUSES.includes(last?.statusError ?? 0) ? 'auth' : 'connect';
    }
  };
