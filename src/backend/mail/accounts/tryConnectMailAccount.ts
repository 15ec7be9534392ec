import { SPECIAL_FOLDERS } from '../../../constants';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { ConnectionError, ConnectionTestResult } from '../../../types/mailResults';
import { messageOf } from '../../failure';
import { LoginError, withLoginError } from '../sessions/LoginError';
import { startPopSession, type IncomingAccount } from '../sessions/startSession';
import { inImapSession } from './inImapSession';

/** Logs in once. Returns which special folders the server has, and whether it can create more. */
export async function tryConnectMailAccount(
  account: IncomingAccount & Pick<MailAccountProfile, 'incomeProtocol'>,
): Promise<ConnectionTestResult> {
  const timestamp = timestampOf();
  try {
    return await (account.incomeProtocol === 'pop' ? tryPop3(account) : tryImap(account));
  } catch (error) {
    throw {
      title: 'Произошла ошибка при подключении почтового аккаунта',
      text: `tryConnectMailAccount: ${messageOf(error)}`,
      timestamp,
      statusError: error instanceof LoginError ? error.status : 0,
    } satisfies ConnectionError;
  }
}

async function tryPop3(account: IncomingAccount): Promise<ConnectionTestResult> {
  const session = await startPopSession(account);
  try {
    await withLoginError(async () => {
      await session.connect();
      await session.login();
      await session.noop();
    });
  } finally {
    await session.disconnect();
  }
  return { status: true, defaultFolders: specialFolders(0), capabilityCreateSpecialUse: false };
}

const tryImap = (account: IncomingAccount): Promise<ConnectionTestResult> =>
  inImapSession(account, async (session) => {
    const folders = await session.fetchAllFoldersAsync();
    const present = folders.reduce((all, { flags }) => all | flags, 0);
    const { capabilityCreateSpecialUse } = session;
    return { status: true, defaultFolders: specialFolders(present), capabilityCreateSpecialUse };
  });

/** Returns all special folders. Those with their flag in `present` are enabled. */
const specialFolders = (present: number): ConnectionTestResult['defaultFolders'] =>
  Object.fromEntries(
    Object.entries(SPECIAL_FOLDERS).map(([name, flag]) => [
      name,
      { flag, name, required: true, enabled: (present & flag) !== 0, changed: false },
    ]),
  );
