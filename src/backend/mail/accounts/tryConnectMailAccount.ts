import type { ServerFolder } from '../../../../platform/mail/imap/types';
import { SPECIAL_FOLDERS } from '../../../constants';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { ConnectionError, ConnectionTestResult } from '../../../types/mailResults';
import { messageOf } from '../../failure';
import { LoginError, withLoginError } from '../sessions/LoginError';
import { startPopSession, type IncomingAccount } from '../sessions/startSession';
import { shownFolderName } from '../shownFolderName';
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
  return { status: true, defaultFolders: specialFolders([]), capabilityCreateSpecialUse: false };
}

const tryImap = (account: IncomingAccount): Promise<ConnectionTestResult> =>
  inImapSession(account, async (session) => {
    const defaultFolders = specialFolders(await session.fetchAllFoldersAsync());
    const { capabilityCreateSpecialUse } = session;
    return { status: true, defaultFolders, capabilityCreateSpecialUse };
  });

/** Folders that the program itself uses. It finds them by their flags, not by their names. */
const INDISPENSABLE = SPECIAL_FOLDERS.Sent | SPECIAL_FOLDERS.Drafts | SPECIAL_FOLDERS.Trash;

/**
 * Returns all special folders; `enabled` are those that the server has. Unless it is indispensable, a missing one is not
 * `required` if an ordinary folder is shown under the same name, or else the user would see two.
 */
function specialFolders(onServer: readonly ServerFolder[]): ConnectionTestResult['defaultFolders'] {
  const present = onServer.reduce((all, { flags }) => all | flags, 0);
  const shownNames = new Set(onServer.map(({ path }) => shownFolderName(path)));
  return Object.fromEntries(
    Object.entries(SPECIAL_FOLDERS).map(([name, flag]) => {
      const enabled = (present & flag) !== 0;
      const required = enabled || (flag & INDISPENSABLE) !== 0 || !shownNames.has(shownFolderName(name));
      return [name, { flag, name, required, enabled, changed: false }];
    }),
  );
}
